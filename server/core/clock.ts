/**
 * The server's clock. Everything that expires reads it, so that tests and the control port can move time.
 * Periodic work is registered with `every`:
 *
 *   core.clock.now()      // milliseconds
 *   core.clock.iso()      // '2025-01-31T12:34:56.789Z'
 *   core.clock.iso(5000)  // the same, 5 s ahead
 *   core.clock.every(1000, () => postDueMessages(core))   // also runs right after the clock was moved
 */
export class Clock {
  readonly #source: () => number;
  #offsetMs = 0;
  readonly #tasks = new Set<() => void>();
  readonly #timers: NodeJS.Timeout[] = [];

  constructor(source: () => number = Date.now) {
    this.#source = source;
  }

  now() {
    return this.#source() + this.#offsetMs;
  }

  iso(aheadMs = 0) {
    return new Date(this.now() + aheadMs).toISOString();
  }

  every(intervalMs: number, task: () => void) {
    this.#tasks.add(task);
    const timer = setInterval(task, intervalMs);
    timer.unref();
    this.#timers.push(timer);
  }

  advance(ms: number) {
    this.#offsetMs += ms;
    for (const task of this.#tasks) task();
  }

  /** Sets the time without running periodic work: demo chats are written in the past. */
  set(now: number) {
    this.#offsetMs = now - this.#source();
  }

  reset() {
    this.#offsetMs = 0;
  }

  stop() {
    for (const timer of this.#timers) clearInterval(timer);
  }
}
