import { isOver } from '@/tools/is-over';
import { stopAll } from '@/tools/listeners';
import { eventsBetweenTabs } from './other-tabs';

export type AppState = 'active' | 'inactive' | 'background';

export function getAppState(): AppState {
  return document.visibilityState === 'visible' ? 'active' : 'background';
}

export function onAppStateChange(listener: (state: AppState) => void): () => void {
  return listen(document, 'visibilitychange', () => listener(getAppState()));
}

export const runsTimersUnseen: boolean = true;

export function onWindowFocus(listener: () => void): () => void {
  return listen(window, 'focus', listener);
}

/** Every press and key. The root view hears only touches, and a mouse and a keyboard make none. */
export function onWindowInput(listener: () => void): () => void {
  // In the capture phase: presses and shortcuts are often kept from going further up.
  const options = { capture: true, passive: true };
  return stopAll(
    ...['pointerdown', 'wheel', 'keydown'].map((event) => listen(window, event, listener, options)),
  );
}

const TELL_EVERY_MS = 10_000;
const inputs = eventsBetweenTabs<number>('input');
let usedElsewhereAt = 0;
let toldAt = 0;
inputs.listen((at) => {
  usedElsewhereAt = at;
});
onWindowInput(() => {
  if (!isOver(toldAt, TELL_EVERY_MS)) return;
  toldAt = Date.now();
  inputs.tell(toldAt);
});

/** When somebody last pressed something in another tab, to some seconds; 0 for never. */
export const lastInputElsewhere = (): number => usedElsewhereAt;

/** The last moment at which a page can be sure to run. */
export function onPageHide(listener: () => void): () => void {
  return listen(window, 'pagehide', listener);
}

/**
 * Somebody is about to leave the page, and may still think better of it. What a page writes for its tab later than this,
 * Firefox forgets when another site follows.
 */
export function onPageLeaving(listener: () => void): () => void {
  return listen(window, 'beforeunload', listener, { capture: true }); // an open chat stops the event there
}

/** False where there is no page to reload. */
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
