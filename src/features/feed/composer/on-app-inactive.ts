import { onAppStateChange } from '@/platform/app-state';

/** Calls the listener when another app or a system screen comes to the front. */
export function onAppInactive(listener: () => void): () => void {
  return onAppStateChange((state) => {
    if (state !== 'active') listener();
  });
}
