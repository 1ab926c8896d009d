import { useFocusEffect } from 'expo-router';

/** Fetches the scripts of a screen that is likely to be next. Pass a function of the module, not of the render. */
export function useFetchedAhead(fetchScreen: () => Promise<unknown>) {
  useFocusEffect(() => {
    fetchScreen().catch(() => {}); // offline: the click tries again
  });
}
