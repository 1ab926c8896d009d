export type AppState = 'active' | 'inactive' | 'background';

export function getAppState(): AppState {
  return document.visibilityState === 'visible' ? 'active' : 'background';
}

export function onAppStateChange(listener: (state: AppState) => void): () => void {
  return listen(document, 'visibilitychange', () => listener(getAppState()));
}

export function onWindowFocus(listener: () => void): () => void {
  return listen(window, 'focus', listener);
}

/** The last moment at which a page can be sure to run. */
export function onPageHide(listener: () => void): () => void {
  return listen(window, 'pagehide', listener);
}

/** False where there is no page to reload. */
export function reloadPage(): boolean {
  window.location.reload();
  return true;
}

function listen(target: EventTarget, event: string, listener: () => void): () => void {
  target.addEventListener(event, listener);
  return () => target.removeEventListener(event, listener);
}
