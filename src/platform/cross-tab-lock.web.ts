import type { CrossTabLock } from './cross-tab-lock';

/**
 * Set while this page is frozen; resolves when it resumes. A frozen page still receives events from other
 * tabs but finishes nothing.
 */
let frozenUntil: Promise<void> | null = null;
globalThis.document?.addEventListener('freeze', () => {
  const resumed = new Promise((resolve) => document.addEventListener('resume', resolve, { once: true }));
  frozenUntil = resumed.then(() => {
    frozenUntil = null;
  });
});

/** Runs tasks with the same name in one tab at a time. The other tabs wait for their turn. */
export function withCrossTabLock<T>(name: string, task: () => Promise<T>): Promise<T> {
  if (!navigator.locks) return task();
  const requestLock = () => navigator.locks.request(`kestrup-${name}`, task) as Promise<T>;
  return frozenUntil ? frozenUntil.then(requestLock) : requestLock();
}

/**
 * Requests a lock for work that may start before the lock is acquired, and that other tabs may repeat. A page
 * that the browser freezes releases the lock, so that no one waits until it resumes.
 */
export function acquireCrossTabLock(name: string): CrossTabLock {
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = () => {
      document.removeEventListener('freeze', release);
      resolve();
    };
  });
  document.addEventListener('freeze', release);
  const acquired = new Promise<void>((resolve) => {
    const task = () => {
      resolve();
      return released;
    };
    withCrossTabLock(name, task).catch(() => resolve());
  });
  return { acquired, release };
}

/** Returns whether any tab holds the lock, including this one. */
export async function isCrossTabLockHeld(name: string): Promise<boolean> {
  if (!navigator.locks) return false;
  const { held = [] } = await navigator.locks.query();
  return held.some((lock) => lock.name === `kestrup-${name}`);
}

const OPEN_PAGE = 'open-page';
let isFirst: Promise<boolean> | undefined;

/** Returns whether no other page of the app was open when this one started. */
export function isFirstBrowserTab(): Promise<boolean> {
  isFirst ??= joinOpenPages();
  return isFirst;
}

async function joinOpenPages(): Promise<boolean> {
  if (!navigator.locks) return true;
  const hasOthers = await isCrossTabLockHeld(OPEN_PAGE);
  const holdForever = () => new Promise(() => {});
  navigator.locks.request(`kestrup-${OPEN_PAGE}`, { mode: 'shared' }, holdForever).catch(() => {});
  return !hasOthers;
}
