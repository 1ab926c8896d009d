import * as SplashScreen from 'expo-splash-screen';

const HIDE_DELAY_MS = 120;
const SAFETY_DELAY_MS = 2500;

let isReleased = false;

SplashScreen.preventAutoHideAsync().catch(() => {});
SplashScreen.setOptions({ duration: 250, fade: true });
// Safety net: the splash screen disappears even if something fails before the first request.
setTimeout(releaseSplash, SAFETY_DELAY_MS);

/** Only the first call has an effect. */
export function releaseSplash() {
  if (isReleased) return;
  isReleased = true;
  setTimeout(() => SplashScreen.hideAsync().catch(() => {}), HIDE_DELAY_MS);
}

/** Releases the splash screen as soon as the list is ready; `subscribe` registers a change listener. */
export function releaseSplashWhenListReady(
  isReady: () => boolean,
  subscribe: (listener: () => void) => () => void,
) {
  if (isReleased) return;
  if (isReady()) return releaseSplash();
  const unsubscribe = subscribe(() => {
    if (!isReady()) return;
    unsubscribe();
    releaseSplash();
  });
}
