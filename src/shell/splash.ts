import * as SplashScreen from 'expo-splash-screen';

const HIDE_DELAY_MS = 120;
const SAFETY_DELAY_MS = 2500;

let released = false;

SplashScreen.preventAutoHideAsync().catch(() => {});
SplashScreen.setOptions({ duration: 250, fade: true });
// Whatever goes wrong before the first request, nobody is left in front of a splash screen.
setTimeout(releaseSplash, SAFETY_DELAY_MS);

/** Only the first call counts. */
export function releaseSplash() {
  if (released) return;
  released = true;
  setTimeout(() => SplashScreen.hideAsync().catch(() => {}), HIDE_DELAY_MS);
}

/** Releases as soon as the list is ready; `subscribe` registers a change listener. */
export function releaseSplashWhenListReady(
  isReady: () => boolean,
  subscribe: (listener: () => void) => () => void,
) {
  if (released) return;
  if (isReady()) return releaseSplash();
  const stop = subscribe(() => {
    if (!isReady()) return;
    stop();
    releaseSplash();
  });
}
