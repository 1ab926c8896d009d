import { requireOptionalNativeModule } from 'expo';

interface NavigationBarModule {
  setHidden(isHidden: boolean): Promise<void>;
  addListener(
    event: 'ExpoNavigationBar.didChange',
    listener: (event: { visibility: 'visible' | 'hidden' }) => void,
  ): { remove(): void };
}

// Called itself, because the package around it leaves out a call that repeats the last one: the user may have brought
// the bar back since.
const module = requireOptionalNativeModule<NavigationBarModule>('ExpoNavigationBar');

/** The system's own bar at the foot of a phone. */
export function setNavigationBarHidden(isHidden: boolean) {
  module?.setHidden(isHidden).catch(() => {}); // then it stays as it is
}

export function onNavigationBarShown(listener: () => void): () => void {
  const subscription = module?.addListener('ExpoNavigationBar.didChange', ({ visibility }) => {
    if (visibility === 'visible') listener();
  });
  return () => subscription?.remove();
}
