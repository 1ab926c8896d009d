import { createListeners } from '@/tools/listeners';

export type AppState = 'active' | 'inactive' | 'background';

let current: AppState = 'active';
const states = createListeners<[state: AppState]>();
const inputs = createListeners();
const hidings = createListeners();
const leavings = createListeners();

/** For tests: what the system would tell. */
export function setAppStateForTest(state: AppState) {
  current = state;
  states.tell(state);
}

export function getAppState(): AppState {
  return current;
}

export const onAppStateChange = states.on;

export const runsTimersUnseen: boolean = true;

export const onWindowFocus = (_listener: () => void) => () => {};

/** For tests: a press or a key. */
export const touchWindowForTest = inputs.tell;

export const onWindowInput = inputs.on;

export const lastInputElsewhere = (): number => 0;

/** For tests: the page is left, or loaded again. */
export const hidePageForTest = hidings.tell;

export const onPageHide = hidings.on;

/** For tests: another page is asked for. */
export const leavePageForTest = leavings.tell;

export const onPageLeaving = leavings.on;

export function reloadPage(): boolean {
  return false;
}
