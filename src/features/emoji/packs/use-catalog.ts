import { useEffect, useState } from 'react';
import { fetchCatalog } from '@/api/stickers-api';
import type { StickerPack } from '@/model/types/stickers';

const TYPING_PAUSE_MS = 350;

/** Public packs for a text, null before the first ones came. What was found before stays until the next answer. */
export function useCatalog(search: string) {
  const [catalog, setCatalog] = useState<StickerPack[] | null>(null);
  const [hasFailed, setFailed] = useState(false);
  useEffect(() => {
    let isWanted = true;
    const load = async () => {
      const found = await fetchCatalog(search).catch(() => null);
      if (!isWanted) return;
      if (found) setCatalog(found);
      setFailed(!found);
    };
    const timer = setTimeout(load, search ? TYPING_PAUSE_MS : 0);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [search]);
  return { catalog, hasFailed };
}
