import { getAppState, onAppStateChange } from '@/platform/app-state';

/** Calls the listener when the app returns to the foreground, where the user expects to see the call. */
export function onReturnToApp(listener: () => void): () => void {
  let former = getAppState();
  return onAppStateChange((state) => {
    if (state === 'active' && former !== 'active') listener();
    former = state;
  });
}
