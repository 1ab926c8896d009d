import { AppState as Native } from 'react-native';

export type AppState = 'active' | 'inactive' | 'background';

export function getAppState(): AppState {
  return toAppState(Native.currentState);
}

export function onAppStateChange(listener: (state: AppState) => void): () => void {
  const subscription = Native.addEventListener('change', (state) => listener(toAppState(state)));
  return () => subscription.remove();
}

/** The system also reports "unknown" and "extension"; the app has no visible screen in either. */
function toAppState(state: string | null | undefined): AppState {
  return state === 'active' || state === 'inactive' ? state : 'background';
}

/** While the app is in the background, no timer fires, not even one of 0 ms. */
export const runsTimersInBackground: boolean = false;

/** On a phone, the app cannot lose focus while it is in the foreground. */
export function onWindowFocus(_listener: () => void): () => void {
  return () => {};
}

/** Only for browsers: on phones the root view receives every touch (src/shell/root-layout.tsx). */
export function onWindowInput(_listener: () => void): () => void {
  return () => {};
}

/** Phones have no other tabs. */
export const getLastInputInOtherTabs = (): number => 0;

export function onPageHide(_listener: () => void): () => void {
  return () => {};
}

export const onBeforeUnload = onPageHide;

/** Returns false if there is no page to reload. */
export function reloadPage(): boolean {
  return false;
}
