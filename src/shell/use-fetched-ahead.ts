import { useFocusEffect } from 'expo-router';
import { fetchAhead } from '@/platform/old-page';

/**
 * Fetches the scripts of a screen that is likely to be next, once there is one. Pass a function of the module, not of
 * the render.
 */
export function useFetchedAhead(fetchScreen: (() => Promise<unknown>) | false, afterMs = 0) {
  useFocusEffect(() => {
    if (!fetchScreen) return;
    const waiting = setTimeout(() => fetchAhead(fetchScreen).catch(() => {}), afterMs); // offline: the click tries again
    return () => clearTimeout(waiting);
  });
}
