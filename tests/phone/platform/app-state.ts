/** Simulates what a phone reports when another app comes to the foreground, and when ours is back. */
import { jest } from '@jest/globals';
import { AppState, type AppStateStatus } from 'react-native';

const timers = globalThis.setTimeout;
const listened = jest.mocked(AppState.addEventListener);

export function setAppState(state: AppStateStatus) {
  AppState.currentState = state;
  for (const [event, listener] of [...listened.mock.calls]) if (event === 'change') listener(state as never);
}

/**
 * Like React Native on Android: no timer fires while another app is in the foreground, not even one of 0 ms.
 */
export const stopTimers = () => void Object.assign(globalThis, { setTimeout: () => ({}) });
export const resumeTimers = () => void Object.assign(globalThis, { setTimeout: timers });

export function goToBackground() {
  stopTimers();
  setAppState('background');
}
