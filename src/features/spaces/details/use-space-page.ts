import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect } from 'react';
import { onEventOrReconnect } from '@/session/server-events';
import { useSpacesStore } from '@/store/spaces-store';
import { retainSpacePage, useSpacePagesStore } from './space-pages-store';

/**
 * Loads a space with its members whenever its page comes into view, the space changes or the device
 * reconnects.
 */
export function useSpacePage(spaceId: string | undefined) {
  const page = useSpacePagesStore(({ pages }) => (spaceId ? pages[spaceId] : undefined));
  const failure = useSpacePagesStore(({ failures }) => (spaceId ? failures[spaceId] : undefined));
  const listedSpace = useSpacesStore(({ spaces }) => spaces.find(({ id }) => id === spaceId));

  useEffect(() => (spaceId ? retainSpacePage(spaceId) : undefined), [spaceId]);
  useFocusEffect(
    useCallback(() => {
      if (!spaceId) return;
      const load = () => void useSpacePagesStore.getState().load(spaceId);
      load();
      return onEventOrReconnect('space.changed', load, (changed) => changed.spaceId === spaceId);
    }, [spaceId]),
  );

  // Offline, the page of a listed space keeps loading until the device reconnects.
  const hasFailed = !page && (failure === 'failed' || (failure && !listedSpace));
  return {
    page,
    space: page?.space ?? listedSpace,
    loadError: {
      failure: hasFailed ? 'Не удалось загрузить пространство' : null,
      onRetry: () => void useSpacePagesStore.getState().load(spaceId!),
    },
  };
}
