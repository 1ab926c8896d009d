import { useEffect, useState } from 'react';
import { fileUri, knownFileUri } from '@/platform/files';
import { useThemeStore } from '@/store/theme-store';

/** What can draw the photo of a wallpaper, whose file the setting names. Undefined while it is looked for, null: gone. */
export function useWallpaperPhoto(path: string): string | null | undefined {
  const known = knownFileUri(path);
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

/** Browsers take a moment for it: the first chat would open without its photo. */
export function findWallpaperPhotos() {
  for (const { choice } of Object.values(useThemeStore.getState().wallpapers)) {
    if (choice.kind === 'photo') fileUri(choice.uri).catch(() => {}); // who draws it asks again
  }
}
