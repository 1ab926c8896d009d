import { createListeners } from '@/tools/listeners';

export type AppState = 'active' | 'inactive' | 'background';

let current: AppState = 'active';
const stateListeners = createListeners<[state: AppState]>();
const inputListeners = createListeners();
const hideListeners = createListeners();
const beforeUnloadListeners = createListeners();

/** For tests: simulates a state change reported by the system. */
export function setAppStateForTest(state: AppState) {
  current = state;
  stateListeners.emit(state);
}

export function getAppState(): AppState {
  return current;
}

export const onAppStateChange = stateListeners.on;

export const runsTimersInBackground: boolean = true;

export const onWindowFocus = (_listener: () => void) => () => {};

/** For tests: simulates a click or a key press. */
export const emitWindowInputForTest = inputListeners.emit;

export const onWindowInput = inputListeners.on;

export const getLastInputInOtherTabs = (): number => 0;

/** For tests: simulates leaving or reloading the page. */
export const hidePageForTest = hideListeners.emit;

export const onPageHide = hideListeners.on;

/** For tests: simulates a request to leave the page. */
export const emitBeforeUnloadForTest = beforeUnloadListeners.emit;

export const onBeforeUnload = beforeUnloadListeners.on;

export function reloadPage(): boolean {
  return false;
}
