import { getAppState, onAppStateChange } from './app-state';

/** Time for what is drawn. Nothing is while the app is not in front, and a phone's timers stand still then. */
export function letDraw(ms: number): Promise<void> {
  if (getAppState() !== 'active') return Promise.resolve();
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      stopListening();
      resolve();
    };
    const timer = setTimeout(end, ms);
    const stopListening = onAppStateChange(end);
  });
}
