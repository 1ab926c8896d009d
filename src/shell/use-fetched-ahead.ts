import { useFocusEffect } from 'expo-router';
import { fetchAhead } from '@/platform/old-page';

/**
 * Preloads the code of a screen that is likely to be opened next. Pass a function defined in the module, not
 * one created while rendering.
 */
export function useFetchedAhead(fetchScreen: (() => Promise<unknown>) | false, afterMs = 0) {
  useFocusEffect(() => {
    if (!fetchScreen) return;
    const waiting = setTimeout(() => fetchAhead(fetchScreen).catch(() => {}), afterMs); // opening the screen retries
    return () => clearTimeout(waiting);
  });
}
