import { use } from 'react';
import { LocationMessageView } from '@/features/cards/places/place-card';
import { placeMapSize } from '@/features/cards/places/place-size';
import { HoldingContext } from '../bubble/bubble-button';
import { BUBBLE_PADDING, useBubbleMaxWidth } from '../bubble/bubble-width';
import type { ContentProps, ContentView } from '../bubble/content-view';
import { useChatState } from '../contract';

const CHARACTER_WIDTH = 8;

export const locationView: ContentView = {
  Body: LocationBody,
  height({ location }, room) {
    const { width, height } = placeMapSize(room);
    const isLong = (location?.address?.length ?? 0) * CHARACTER_WIDTH > width;
    // Coordinates use smaller text than a second line of the address.
    return height + 26 + (isLong ? 20 : location?.address ? 0 : 16);
  },
};

function LocationBody({ row, ownSide, hasAvatar = false }: ContentProps) {
  const maxWidth = useBubbleMaxWidth(hasAvatar) - BUBBLE_PADDING;
  const selecting = useChatState((state) => state.selectedIds !== null);
  const onLongPress = use(HoldingContext);
  if (!row.location) return null;
  return (
    <LocationMessageView
      location={row.location}
      own={ownSide}
      maxWidth={maxWidth}
      disabled={selecting}
      onLongPress={onLongPress}
    />
  );
}
