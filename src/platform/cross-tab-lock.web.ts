/** One tab at a time runs a task of this name; the others wait for their turn. */
export function withCrossTabLock<T>(name: string, task: () => Promise<T>): Promise<T> {
  if (!navigator.locks) return task();
  return navigator.locks.request(`kestrup-${name}`, task) as Promise<T>;
}
