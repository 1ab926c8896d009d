import { View } from 'react-native';
import { GifLinkView } from '@/features/emoji/gif-bubble';
import { GIF_GAP, gifBoxHeight } from '@/features/emoji/gif-size';
import { BUBBLE_PADDING, mediaWidth, useBubbleMaxWidth } from '../bubble/bubble-width';
import type { ContentProps, ContentView } from '../bubble/content-view';
import { useChatState } from '../contract';
import { pictureWidth } from './media-layout';

export const gifView: ContentView = {
  Body: GifBody,
  height: ({ gifLink }, width) =>
    gifLink ? gifBoxHeight(gifLink, pictureWidth(mediaWidth(width + BUBBLE_PADDING))) + GIF_GAP : 0,
  shape: () => ({ isMediaWide: true }),
};

function GifBody({ row, hasAvatar = false }: ContentProps) {
  const width = pictureWidth(mediaWidth(useBubbleMaxWidth(hasAvatar)));
  const selecting = useChatState((state) => state.selectedIds !== null);
  if (!row.gifLink) return null;
  return (
    <View style={{ marginHorizontal: -7 }}>
      <GifLinkView gif={row.gifLink} maxWidth={width} disabled={selecting} />
    </View>
  );
}
