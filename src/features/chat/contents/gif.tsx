import { View } from 'react-native';
import { GifLinkView } from '@/features/emoji/gif-link-view';
import { GIF_GAP, gifBoxHeight } from '@/features/emoji/gif-size';
import { BUBBLE_PADDING, getMediaWidth, useBubbleMaxWidth } from '../bubble/bubble-width';
import type { ContentProps, MessageRenderer } from '../bubble/message-renderer';
import { useChatState } from '../chat-view';
import { getImageWidth } from './media-layout';

export const gifRenderer: MessageRenderer = {
  Body: GifBody,
  height: ({ gifLink }, width) =>
    gifLink ? gifBoxHeight(gifLink, getImageWidth(getMediaWidth(width + BUBBLE_PADDING))) + GIF_GAP : 0,
  shape: () => ({ isMediaWide: true }),
};

function GifBody({ row, hasAvatar = false }: ContentProps) {
  const width = getImageWidth(getMediaWidth(useBubbleMaxWidth(hasAvatar)));
  const isSelecting = useChatState((state) => state.selectedIds !== null);
  if (!row.gifLink) return null;
  return (
    <View style={{ marginHorizontal: -7 }}>
      <GifLinkView gif={row.gifLink} maxWidth={width} disabled={isSelecting} />
    </View>
  );
}
