/** Simulates what a phone does when the app goes to the background and returns. */
import { jest } from '@jest/globals';
import { AppState, type AppStateStatus } from 'react-native';

const originalSetTimeout = globalThis.setTimeout;
const addEventListener = jest.mocked(AppState.addEventListener);

export function setAppState(state: AppStateStatus) {
  AppState.currentState = state;
  for (const [event, listener] of [...addEventListener.mock.calls])
    if (event === 'change') listener(state as never);
}

/**
 * Like React Native on Android: no timer fires while the app is in the background, not even one of 0 ms.
 */
export const stopTimers = () => void Object.assign(globalThis, { setTimeout: () => ({}) });
export const resumeTimers = () => void Object.assign(globalThis, { setTimeout: originalSetTimeout });

export function goToBackground() {
  stopTimers();
  setAppState('background');
}
