import { getAppState, onAppStateChange } from './app-state';

/** Gives the app time to render. In the background it does not render, and a phone's timers do not fire. */
export function yieldToRender(ms: number): Promise<void> {
  if (getAppState() !== 'active') return Promise.resolve();
  return new Promise((resolve) => {
    const finish = () => {
      clearTimeout(timer);
      stopListening();
      resolve();
    };
    const timer = setTimeout(finish, ms);
    const stopListening = onAppStateChange(finish);
  });
}
