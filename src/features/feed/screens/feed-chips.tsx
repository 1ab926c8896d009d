import type { SharedValue } from 'react-native-reanimated';
import { useFeedStore } from '@/store/feed-store';
import { useSpacesStore } from '@/store/spaces-store';
import { PillStrip } from '@/ui/pill-strip';
import { PillTab } from '@/ui/pill-tabs';

/** Returns the spaces that have their own feed: all but the global one. */
export const useFeedSpaces = () =>
  useSpacesStore((state) => state.spaces).filter(({ isLegacy }) => !isLegacy);

/** Chips for choosing a feed. With `position`, the highlight follows a swipe. */
export function FeedChips({ position }: { position?: SharedValue<number> }) {
  const spaces = useFeedSpaces();
  const spaceNames = useSpacesStore((state) => state.spaceNames);
  const activeSpaceId = useFeedStore((state) => state.activeSpaceId);
  const { setActiveSpace } = useFeedStore.getState();
  if (spaces.length === 0) return null;
  return (
    <PillStrip position={position} centred>
      <PillTab index={0} label="Все" active={activeSpaceId === null} onPress={() => setActiveSpace(null)} />
      {spaces.map(({ id }, index) => (
        <PillTab
          key={id}
          index={index + 1}
          label={spaceNames[id] ?? 'Пространство'}
          active={id === activeSpaceId}
          onPress={() => setActiveSpace(id)}
        />
      ))}
    </PillStrip>
  );
}
