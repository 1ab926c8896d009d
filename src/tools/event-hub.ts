import { createDevLogger } from './dev-logger';

// biome-ignore lint/suspicious/noConfusingVoidType: most listeners return nothing
type Listener<Payload> = (payload: Payload) => void | Promise<unknown>;

/** Listeners are called in this order. With the same priority, the order of subscription applies. */
const PRIORITIES = ['messages', 'feed', 'others'] as const;
export type ListenerPriority = (typeof PRIORITIES)[number];

/** Creates a hub that emits each event to its subscribers. A failing listener does not affect others. */
export function createEventHub<Events extends object>(tag: string) {
  const log = createDevLogger(tag);
  const listeners = new Map<keyof Events, { priority: number; listener: Listener<never> }[]>();

  function on<Name extends keyof Events>(
    name: Name,
    listener: Listener<Events[Name]>,
    priority: ListenerPriority = 'others',
  ): () => void {
    const entry = { priority: PRIORITIES.indexOf(priority), listener };
    listeners.set(
      name,
      [...(listeners.get(name) ?? []), entry].sort((a, b) => a.priority - b.priority),
    );
    return () => {
      listeners.set(name, listeners.get(name)?.filter((other) => other !== entry) ?? []);
    };
  }

  function emit<Name extends keyof Events>(name: Name, payload: Events[Name]): void {
    const logError = (error: unknown) => log(`${String(name)} failed`, { error: String(error) });
    for (const { listener } of listeners.get(name) ?? []) {
      try {
        Promise.resolve(listener(payload as never)).catch(logError);
      } catch (error) {
        logError(error);
      }
    }
  }

  return { on, emit };
}
