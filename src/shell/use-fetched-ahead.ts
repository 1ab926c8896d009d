import { useFocusEffect } from 'expo-router';

/** Fetches the scripts of a screen that is likely to be next. Pass a function of the module, not of the render. */
export function useFetchedAhead(fetchScreen: () => Promise<unknown>, afterMs = 0) {
  useFocusEffect(() => {
    const waiting = setTimeout(() => fetchScreen().catch(() => {}), afterMs); // offline: the click tries again
    return () => clearTimeout(waiting);
  });
}
