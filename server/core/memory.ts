/**
 * State that a family keeps in memory only, one for each running server:
 *
 *   const lockedUntil = perServer(() => new Map<string, number>());
 *   lockedUntil(core).set(userId, …);
 *
 * It is gone after a restart and when the server's data are reset.
 */
export type Memory = Map<symbol, unknown>;

export function perServer<State>(create: () => State): (core: { memory: Memory }) => State {
  const key = Symbol('state');
  return (core) => {
    if (!core.memory.has(key)) core.memory.set(key, create());
    return core.memory.get(key) as State;
  };
}
