import { getAppState, onAppStateChange } from '@/platform/app-state';

/** Whoever opens the app again during a call looks for the call. */
export function onReturnToApp(listener: () => void): () => void {
  let former = getAppState();
  return onAppStateChange((state) => {
    if (state === 'active' && former !== 'active') listener();
    former = state;
  });
}
