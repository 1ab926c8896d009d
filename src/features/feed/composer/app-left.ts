import { onAppStateChange } from '@/platform/app-state';

/** Another app, or the phone's own screens, have come in front. */
export function onAppLeft(listener: () => void): () => void {
  return onAppStateChange((state) => {
    if (state !== 'active') listener();
  });
}
