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
    const withFirstLine = height + 26;
    const address = location?.address;
    if (!address) return withFirstLine + 16; // the coordinates, in smaller text than an address
    const isTwoLines = address.length * CHARACTER_WIDTH > width;
    return isTwoLines ? withFirstLine + 20 : withFirstLine;
  },
};

function LocationBody({ row, ownSide, hasAvatar = false }: ContentProps) {
  const maxWidth = useBubbleMaxWidth(hasAvatar) - BUBBLE_PADDING;
  const isSelecting = useChatState((state) => state.selectedIds !== null);
  const onLongPress = use(LongPressContext);
  if (!row.location) return null;
  return (
    <LocationMessageView
      location={row.location}
      own={ownSide}
      maxWidth={maxWidth}
      disabled={isSelecting}
      onLongPress={onLongPress}
    />
  );
}
