export type AppState = 'active' | 'inactive' | 'background';

let current: AppState = 'active';
const stateListeners = new Set<(state: AppState) => void>();
const focusListeners = new Set<() => void>();
const inputListeners = new Set<() => void>();
const hideListeners = new Set<() => void>();

/** For tests: what the system would tell. */
export function setAppStateForTest(state: AppState) {
  current = state;
  for (const listener of stateListeners) listener(state);
}

export function getAppState(): AppState {
  return current;
}

export function onAppStateChange(listener: (state: AppState) => void): () => void {
  stateListeners.add(listener);
  return () => stateListeners.delete(listener);
}

export const runsTimersUnseen: boolean = true;

export function onWindowFocus(listener: () => void): () => void {
  focusListeners.add(listener);
  return () => focusListeners.delete(listener);
}

/** For tests: a press or a key. */
export function touchWindowForTest() {
  for (const listener of inputListeners) listener();
}

export function onWindowInput(listener: () => void): () => void {
  inputListeners.add(listener);
  return () => inputListeners.delete(listener);
}

export const lastInputElsewhere = (): number => 0;

/** For tests: the page is left, or loaded again. */
export function hidePageForTest() {
  for (const listener of hideListeners) listener();
}

export function onPageHide(listener: () => void): () => void {
  hideListeners.add(listener);
  return () => hideListeners.delete(listener);
}

export function reloadPage(): boolean {
  return false;
}
