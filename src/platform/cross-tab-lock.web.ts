import type { Turn } from './cross-tab-lock';

/** While the browser has frozen this page: ends when it wakes. Such a page still hears other tabs, but finishes nothing. */
let sleep: Promise<void> | null = null;
globalThis.document?.addEventListener('freeze', () => {
  const hasWoken = new Promise((wake) => document.addEventListener('resume', wake, { once: true }));
  sleep = hasWoken.then(() => {
    sleep = null;
  });
});

/** One tab at a time runs a task of this name; the others wait for their turn. */
export function withCrossTabLock<T>(name: string, task: () => Promise<T>): Promise<T> {
  if (!navigator.locks) return task();
  const ask = () => navigator.locks.request(`kestrup-${name}`, task) as Promise<T>;
  return sleep ? sleep.then(ask) : ask();
}

/**
 * For work that may begin before its turn has come, and that others may do once more: a page that the browser puts to sleep
 * keeps nobody waiting until it wakes.
 */
export function takeTurn(name: string): Turn {
  let end = () => {};
  const hasEnded = new Promise<void>((resolve) => {
    end = () => {
      document.removeEventListener('freeze', end);
      resolve();
    };
  });
  document.addEventListener('freeze', end);
  const hasCome = new Promise<void>((begin) => {
    const task = () => {
      begin();
      return hasEnded;
    };
    withCrossTabLock(name, task).catch(() => begin());
  });
  return { hasCome, end };
}

/** Whether a tab has its turn now, maybe this one. */
export async function isTaken(name: string): Promise<boolean> {
  if (!navigator.locks) return false;
  const { held = [] } = await navigator.locks.query();
  return held.some((lock) => lock.name === `kestrup-${name}`);
}

const OPEN_PAGE = 'open-page';
let first: Promise<boolean> | undefined;

/** Whether no other page of the app was open when this one began. */
export function isFirstPage(): Promise<boolean> {
  first ??= joinOpenPages();
  return first;
}

async function joinOpenPages(): Promise<boolean> {
  if (!navigator.locks) return true;
  const hasOthers = await isTaken(OPEN_PAGE);
  const untilTheEnd = () => new Promise(() => {});
  navigator.locks.request(`kestrup-${OPEN_PAGE}`, { mode: 'shared' }, untilTheEnd).catch(() => {});
  return !hasOthers;
}
