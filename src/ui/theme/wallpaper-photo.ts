import { useEffect, useState } from 'react';
import { getFileUri, getFileUriSync } from '@/platform/files';
import { useThemeStore } from '@/store/theme-store';

/**
 * Returns the URI of a wallpaper photo, whose file path is in the setting. Undefined during the lookup, null
 * if the file no longer exists.
 */
export function useWallpaperPhoto(path: string): string | null | undefined {
  const cachedUri = getFileUriSync(path);
  const [lookup, setLookup] = useState<{ path: string; uri: string | null } | null>(null);
  useEffect(() => {
    if (cachedUri) return;
    let isCurrent = true;
    const report = (uri: string | null) => isCurrent && setLookup({ path, uri });
    getFileUri(path).then(report, () => report(null));
    return () => {
      isCurrent = false;
    };
  }, [path, cachedUri]);
  if (cachedUri) return cachedUri;
  return lookup?.path === path ? lookup.uri : undefined;
}

/** Looks up the photos in advance: browsers take a moment, and the first chat would open without one. */
export function preloadWallpaperPhotos() {
  for (const { choice } of Object.values(useThemeStore.getState().wallpapers)) {
    // Looked up again when it is rendered.
    if (choice.kind === 'photo') getFileUri(choice.uri).catch(() => {});
  }
}
