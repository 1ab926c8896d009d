import { AppState as Native } from 'react-native';

export type AppState = 'active' | 'inactive' | 'background';

export function getAppState(): AppState {
  return named(Native.currentState);
}

export function onAppStateChange(listener: (state: AppState) => void): () => void {
  const subscription = Native.addEventListener('change', (state) => listener(named(state)));
  return () => subscription.remove();
}

/** The system also knows "unknown" and "extension", both without a screen of ours. */
function named(state: string | null | undefined): AppState {
  return state === 'active' || state === 'inactive' ? state : 'background';
}

/** While another app is in front, no timer of ours ends, not even one of 0 ms. */
export const runsTimersUnseen: boolean = false;

/** A phone has no window that could lose the focus while it is in front. */
export function onWindowFocus(_listener: () => void): () => void {
  return () => {};
}

/** Only for browsers: on phones the root view hears every touch (src/shell/root-layout.tsx). */
export function onWindowInput(_listener: () => void): () => void {
  return () => {};
}

/** Phones have no other tabs. */
export const lastInputElsewhere = (): number => 0;

export function onPageHide(_listener: () => void): () => void {
  return () => {};
}

export const onPageLeaving = onPageHide;

/** False where there is no page to reload. */
export function reloadPage(): boolean {
  return false;
}
