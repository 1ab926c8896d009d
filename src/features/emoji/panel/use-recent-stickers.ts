import { useEffect, useState } from 'react';
import type { StickerLink } from '@/model/contents/sticker';
import { clearRecentStickers, loadRecentStickers } from '@/store/recent-stickers';

/** Returns the recent stickers of this device first, then the server's, if they differ. */
export function useRecentStickers() {
  const [recent, setRecent] = useState<StickerLink[]>([]);
  useEffect(() => {
    void loadRecentStickers(setRecent).then(setRecent);
  }, []);
  const clearRecent = () => {
    clearRecentStickers();
    setRecent([]);
  };
  return { recent, clearRecent };
}
