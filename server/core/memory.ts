/**
 * State that a module keeps only in memory, separate for each running server:
 *
 *   const lockedUntil = perServer(() => new Map<string, number>());
 *   lockedUntil(core).set(userId, …);
 *
 * It is lost on restart and when the server's data is reset.
 */
export type Memory = Map<symbol, unknown>;

export function perServer<State>(createState: () => State): (core: { memory: Memory }) => State {
  const key = Symbol('state');
  return (core) => {
    if (!core.memory.has(key)) core.memory.set(key, createState());
    return core.memory.get(key) as State;
  };
}
