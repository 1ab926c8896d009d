import { use } from 'react';
import { LocationMessageView } from '@/features/cards/locations/location-card';
import { locationMapSize } from '@/features/cards/locations/location-size';
import { LongPressContext } from '../bubble/bubble-button';
import { BUBBLE_PADDING, useBubbleMaxWidth } from '../bubble/bubble-width';
import type { ContentProps, MessageRenderer } from '../bubble/message-renderer';
import { useChatState } from '../chat-view';

const CHARACTER_WIDTH = 8;

export const locationRenderer: MessageRenderer = {
  Body: LocationBody,
  height({ location }, maxWidth) {
    const { width, height } = locationMapSize(maxWidth);
    const isLong = (location?.address?.length ?? 0) * CHARACTER_WIDTH > width;
    // Coordinates use smaller text than a second line of the address.
    return height + 26 + (isLong ? 20 : location?.address ? 0 : 16);
  },
};

function LocationBody({ row, ownSide, hasAvatar = false }: ContentProps) {
  const maxWidth = useBubbleMaxWidth(hasAvatar) - BUBBLE_PADDING;
  const selecting = useChatState((state) => state.selectedIds !== null);
  const onLongPress = use(LongPressContext);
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
