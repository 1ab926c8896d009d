import { useEffect, useRef, useState } from 'react';
import type { GalleryItem } from '@/model/types/media';
import { canSeeWholeGallery } from '@/platform/gallery';
import { ensureGalleryPermission, loadRecentMedia } from './recent-media';

const PAGE_SIZE = 60;

export type GalleryStatus = 'loading' | 'ready' | 'unavailable';

/** Loads the device's photos and videos page by page. */
export function useGalleryPages() {
  const [status, setStatus] = useState<GalleryStatus>('loading');
  const [items, setItems] = useState<GalleryItem[]>([]);
  const [hasFullAccess, setFullAccess] = useState(true);
  const [isLoadingMore, setLoadingMore] = useState(false);
  /** False while a page is loading, and after the last one. */
  const canLoadMore = useRef(false);

  useEffect(() => {
    let isCancelled = false;
    const loadFirstPage = async () => {
      if (!(await ensureGalleryPermission())) {
        if (!isCancelled) setStatus('unavailable');
        return;
      }
      const canSeeAll = await canSeeWholeGallery().catch(() => true);
      const page = await loadRecentMedia(PAGE_SIZE);
      if (isCancelled) return;
      canLoadMore.current = page.length >= PAGE_SIZE;
      setItems(page);
      setFullAccess(canSeeAll);
      setStatus('ready');
    };
    void loadFirstPage();
    return () => {
      isCancelled = true;
    };
  }, []);

  const loadMore = async () => {
    if (!canLoadMore.current) return;
    canLoadMore.current = false;
    setLoadingMore(true);
    const page = await loadRecentMedia(PAGE_SIZE, items.length);
    canLoadMore.current = page.length >= PAGE_SIZE;
    setItems((current) => {
      // If the gallery has grown meanwhile, this page starts with items of the previous one.
      const knownIds = new Set(current.map(({ id }) => id));
      return [...current, ...page.filter(({ id }) => !knownIds.has(id))];
    });
    setLoadingMore(false);
  };
  return { status, items, hasFullAccess, isLoadingMore, loadMore };
}
