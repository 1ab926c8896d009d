import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect } from 'react';
import { whenChanged } from '@/session/server-events';
import { useSpacesStore } from '@/store/spaces-store';
import { useSpacePagesStore, viewSpacePage } from './space-pages-store';

/** A space with its people: loaded each time its page is looked at, when it changes, and when the line is back. */
export function useSpacePage(spaceId: string | undefined) {
  const page = useSpacePagesStore(({ pages }) => (spaceId ? pages[spaceId] : undefined));
  const failure = useSpacePagesStore(({ failures }) => (spaceId ? failures[spaceId] : undefined));
  const listed = useSpacesStore(({ spaces }) => spaces.find(({ id }) => id === spaceId));

  useEffect(() => (spaceId ? viewSpacePage(spaceId) : undefined), [spaceId]);
  useFocusEffect(
    useCallback(() => {
      if (!spaceId) return;
      const load = () => void useSpacePagesStore.getState().load(spaceId);
      load();
      return whenChanged('space.changed', load, (changed) => changed.spaceId === spaceId);
    }, [spaceId]),
  );

  // Without a network a space that the device knows only has to wait.
  const isLost = !page && (failure === 'failed' || (failure && !listed));
  return {
    page,
    space: page?.space ?? listed,
    missing: {
      failure: isLost ? 'Не удалось загрузить пространство' : null,
      onRetry: () => void useSpacePagesStore.getState().load(spaceId!),
    },
  };
}
