/** A phone runs one instance of the app: nobody to wait for. */
export function withCrossTabLock<T>(_name: string, task: () => Promise<T>): Promise<T> {
  return task();
}

export async function holdForThisPage(_name: string): Promise<boolean> {
  return true;
}
