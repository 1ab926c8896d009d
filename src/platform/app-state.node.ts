import { createListeners } from '@/tools/listeners';

export type AppState = 'active' | 'inactive' | 'background';

let current: AppState = 'active';
const states = createListeners<[state: AppState]>();
const inputs = createListeners();
const hidings = createListeners();
const leavings = createListeners();

/** For tests: simulates a state change reported by the system. */
export function setAppStateForTest(state: AppState) {
  current = state;
  states.emit(state);
}

export function getAppState(): AppState {
  return current;
}

export const onAppStateChange = states.on;

export const runsTimersInBackground: boolean = true;

export const onWindowFocus = (_listener: () => void) => () => {};

/** For tests: simulates a click or a key press. */
export const touchWindowForTest = inputs.emit;

export const onWindowInput = inputs.on;

export const getLastInputInOtherTabs = (): number => 0;

/** For tests: simulates leaving or reloading the page. */
export const hidePageForTest = hidings.emit;

export const onPageHide = hidings.on;

/** For tests: simulates a request to leave the page. */
export const leavePageForTest = leavings.emit;

export const onPageLeaving = leavings.on;

export function reloadPage(): boolean {
  return false;
}
