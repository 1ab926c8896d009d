import { isOver } from '@/tools/is-over';
import { combineCleanups } from '@/tools/listeners';
import { createCrossTabChannel } from './cross-tab-channel';

export type AppState = 'active' | 'inactive' | 'background';

export function getAppState(): AppState {
  return document.visibilityState === 'visible' ? 'active' : 'background';
}

export function onAppStateChange(listener: (state: AppState) => void): () => void {
  return listen(document, 'visibilitychange', () => listener(getAppState()));
}

export const runsTimersInBackground: boolean = true;

export function onWindowFocus(listener: () => void): () => void {
  return listen(window, 'focus', listener);
}

/** Reports clicks, scrolling and keys. The root view receives only touches, not a mouse or keyboard. */
export function onWindowInput(listener: () => void): () => void {
  // In the capture phase, because other handlers often stop clicks and shortcuts from bubbling.
  const options = { capture: true, passive: true };
  return combineCleanups(
    ...['pointerdown', 'wheel', 'keydown'].map((event) => listen(window, event, listener, options)),
  );
}

const BROADCAST_INTERVAL_MS = 10_000;
const inputChannel = createCrossTabChannel<number>('input');
let lastInputInOtherTabs = 0;
let lastBroadcastAt = 0;
inputChannel.listen((at) => {
  lastInputInOtherTabs = at;
});
onWindowInput(() => {
  if (!isOver(lastBroadcastAt, BROADCAST_INTERVAL_MS)) return;
  lastBroadcastAt = Date.now();
  inputChannel.send(lastBroadcastAt);
});

/** Returns when another tab last received input, accurate to a few seconds; 0 for never. */
export const getLastInputInOtherTabs = (): number => lastInputInOtherTabs;

/** Fires at the last moment at which a page is guaranteed to run. */
export function onPageHide(listener: () => void): () => void {
  return listen(window, 'pagehide', listener);
}

/**
 * Fires when the user is about to leave the page, which they can still cancel. Write to `sessionStorage` now:
 * if the user goes on to another site, Firefox discards what the page writes later.
 */
export function onBeforeUnload(listener: () => void): () => void {
  return listen(window, 'beforeunload', listener, { capture: true }); // before an open chat stops the event
}

export function reloadPage(): boolean {
  window.location.reload();
  return true;
}

function listen(
  target: EventTarget,
  event: string,
  listener: () => void,
  options?: AddEventListenerOptions,
): () => void {
  target.addEventListener(event, listener, options);
  return () => target.removeEventListener(event, listener, options);
}
