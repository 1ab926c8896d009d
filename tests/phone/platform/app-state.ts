/** Simulates what a phone reports when another app comes to the foreground, and when ours is back. */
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
 * Like React Native on Android: no timer fires while another app is in the foreground, not even one of 0 ms.
 */
export const stopTimers = () => void Object.assign(globalThis, { setTimeout: () => ({}) });
export const resumeTimers = () => void Object.assign(globalThis, { setTimeout: originalSetTimeout });

export function goToBackground() {
  stopTimers();
  setAppState('background');
}
