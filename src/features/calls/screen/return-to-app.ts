import { getAppState, onAppStateChange } from '@/platform/app-state';

/** Calls the listener when the app returns to the foreground, where the user expects to see the call. */
export function onReturnToApp(listener: () => void): () => void {
  let previous = getAppState();
  return onAppStateChange((state) => {
    if (state === 'active' && previous !== 'active') listener();
    previous = state;
  });
}
