import { useEffect, useState } from 'react';
import { fileUri, getFileUriSync } from '@/platform/files';
import { useThemeStore } from '@/store/theme-store';

/**
 * Returns the address of a wallpaper photo, whose file path is in the setting. Undefined during the lookup,
 * null if the file no longer exists.
 */
export function useWallpaperPhoto(path: string): string | null | undefined {
  const known = getFileUriSync(path);
  const [found, setFound] = useState<{ path: string; uri: string | null } | null>(null);
  useEffect(() => {
    if (known) return;
    let isCurrent = true;
    const tell = (uri: string | null) => isCurrent && setFound({ path, uri });
    fileUri(path).then(tell, () => tell(null));
    return () => {
      isCurrent = false;
    };
  }, [path, known]);
  if (known) return known;
  return found?.path === path ? found.uri : undefined;
}

/** Looks up the photos in advance: browsers take a moment, and the first chat would open without one. */
export function preloadWallpaperPhotos() {
  for (const { choice } of Object.values(useThemeStore.getState().wallpapers)) {
    if (choice.kind === 'photo') fileUri(choice.uri).catch(() => {}); // looked up again when it is rendered
  }
}
