/** One tab at a time runs a task of this name; the others wait for their turn. */
export function withCrossTabLock<T>(name: string, task: () => Promise<T>): Promise<T> {
  if (!navigator.locks) return task();
  return navigator.locks.request(`kestrup-${name}`, task) as Promise<T>;
}

const held = new Map<string, Promise<boolean>>();

/** False while another tab has the name. Otherwise it is this page's until the page goes away. */
export async function holdForThisPage(name: string): Promise<boolean> {
  if (!navigator.locks) return true;
  const request = held.get(name) ?? hold(`kestrup-${name}`);
  held.set(name, request);
  const isHeld = await request;
  if (!isHeld) held.delete(name); // the other tab may close
  return isHeld;
}

function hold(name: string): Promise<boolean> {
  return new Promise((resolve) => {
    navigator.locks
      .request(name, { ifAvailable: true }, (lock) => {
        resolve(lock !== null);
        return lock ? new Promise(() => {}) : undefined;
      })
      .catch(() => resolve(true));
  });
}

const OPEN_PAGE = 'kestrup-open-page';
let first: Promise<boolean> | undefined;

/** Whether no other page of the app was open when this one began. */
export function isFirstPage(): Promise<boolean> {
  first ??= joinOpenPages();
  return first;
}

async function joinOpenPages(): Promise<boolean> {
  if (!navigator.locks) return true;
  const { held = [] } = await navigator.locks.query();
  navigator.locks.request(OPEN_PAGE, { mode: 'shared' }, () => new Promise(() => {})).catch(() => {}); // ends with the page
  return !held.some(({ name }) => name === OPEN_PAGE);
}
