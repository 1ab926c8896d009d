import { useFocusEffect } from 'expo-router';
import { preloadScripts } from '@/platform/outdated-build';

/**
 * Preloads the code of a screen that is likely to be opened next. Pass a function defined in the module, not
 * one created while rendering.
 */
export function usePreloadScreen(fetchScreen: (() => Promise<unknown>) | false, afterMs = 0) {
  useFocusEffect(() => {
    if (!fetchScreen) return;
    // Opening the screen retries.
    const timer = setTimeout(() => preloadScripts(fetchScreen).catch(() => {}), afterMs);
    return () => clearTimeout(timer);
  });
}
