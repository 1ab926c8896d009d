/** Keeps the screen on until the returned function is called. */
export function acquireWakeLock(): () => void {
  let lock: Promise<WakeLockSentinel | undefined> | undefined;
  const requestLock = () => {
    if (document.visibilityState !== 'visible') return;
    lock = navigator.wakeLock?.request('screen').catch(() => undefined); // rejected when the battery is low
  };
  // The browser releases the wake lock whenever the page is hidden.
  document.addEventListener('visibilitychange', requestLock);
  requestLock();
  return () => {
    document.removeEventListener('visibilitychange', requestLock);
    void lock?.then((held) => held?.release());
  };
}
