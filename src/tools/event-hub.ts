import { createDevLogger } from './dev-logger';

// biome-ignore lint/suspicious/noConfusingVoidType: most listeners return nothing
type Listener<Payload> = (payload: Payload) => void | Promise<unknown>;

/** Order in which listeners are called. Within a turn, the order of subscription applies. */
const TURNS = ['messages', 'feed', 'others'] as const;
export type ListenerTurn = (typeof TURNS)[number];

/** Creates a hub that emits each event to its subscribers. A failing listener does not affect others. */
export function createEventHub<Events extends object>(tag: string) {
  const log = createDevLogger(tag);
  const listeners = new Map<keyof Events, { turn: number; listener: Listener<never> }[]>();

  function on<Name extends keyof Events>(
    name: Name,
    listener: Listener<Events[Name]>,
    turn: ListenerTurn = 'others',
  ): () => void {
    const entry = { turn: TURNS.indexOf(turn), listener };
    listeners.set(
      name,
      [...(listeners.get(name) ?? []), entry].sort((a, b) => a.turn - b.turn),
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

  return { on, emit: emit };
}
