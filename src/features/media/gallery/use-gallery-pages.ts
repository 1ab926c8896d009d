import { useEffect, useRef, useState } from 'react';
import type { GalleryItem } from '@/model/types/media';
import { seesWholeGallery } from '@/platform/gallery';
import { ensureGalleryPermission, loadRecentMedia } from './recent-media';

const PAGE_SIZE = 60;

export type GalleryStatus = 'loading' | 'ready' | 'unavailable';

/** Loads the device's photos and videos page by page. */
export function useGalleryPages() {
  const [status, setStatus] = useState<GalleryStatus>('loading');
  const [items, setItems] = useState<GalleryItem[]>([]);
  const [isWhole, setWhole] = useState(true);
  const [isLoadingMore, setLoadingMore] = useState(false);
  /** Also true when there is nothing more to load. */
  const isBusy = useRef(true);

  useEffect(() => {
    let isOver = false;
    const begin = async () => {
      const isAllowed = await ensureGalleryPermission();
      const seesAll = !isAllowed || (await seesWholeGallery().catch(() => true));
      const page = isAllowed ? await loadRecentMedia(PAGE_SIZE) : [];
      if (isOver) return;
      isBusy.current = page.length < PAGE_SIZE;
      setItems(page);
      setWhole(seesAll);
      setStatus(isAllowed ? 'ready' : 'unavailable');
    };
    void begin();
    return () => {
      isOver = true;
    };
  }, []);

  const loadMore = async () => {
    if (isBusy.current) return;
    isBusy.current = true;
    setLoadingMore(true);
    const page = await loadRecentMedia(PAGE_SIZE, items.length);
    isBusy.current = page.length < PAGE_SIZE;
    setItems((held) => {
      // The gallery may have grown meanwhile, so that the end of one page is repeated at the start of the
      // next.
      const known = new Set(held.map(({ id }) => id));
      return [...held, ...page.filter(({ id }) => !known.has(id))];
    });
    setLoadingMore(false);
  };
  return { status, items, isWhole, isLoadingMore, loadMore };
}
