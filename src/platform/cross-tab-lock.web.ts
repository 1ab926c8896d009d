import type { Turn } from './cross-tab-lock';

/** One tab at a time runs a task of this name; the others wait for their turn. */
export function withCrossTabLock<T>(name: string, task: () => Promise<T>): Promise<T> {
  if (!navigator.locks) return task();
  return navigator.locks.request(`kestrup-${name}`, task) as Promise<T>;
}

/** For work that may begin before its turn has come. */
export function takeTurn(name: string): Turn {
  const { promise: hasCome, resolve: begin } = Promise.withResolvers<void>();
  const { promise: hasEnded, resolve: end } = Promise.withResolvers<void>();
  const task = () => {
    begin();
    return hasEnded;
  };
  withCrossTabLock(name, task).catch(begin);
  return { hasCome, end };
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

const awaited = new Set<string>();

/**
 * Runs the task unless another tab has the name, which is free again afterwards. Should one have it, `onFree` is called
 * once that tab is gone.
 */
export async function unlessHeldElsewhere(
  name: string,
  task: () => Promise<void>,
  onFree?: () => void,
): Promise<void> {
  if (!navigator.locks || (await held.get(name))) return task();
  const lockName = `kestrup-${name}`;
  const isFree = await navigator.locks.request(lockName, { ifAvailable: true }, async (lock) => {
    if (lock) await task();
    return lock !== null;
  });
  if (isFree || !onFree || awaited.has(name)) return;
  awaited.add(name);
  const isGone = navigator.locks.request(lockName, () => awaited.delete(name));
  isGone.then(onFree, () => awaited.delete(name));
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
