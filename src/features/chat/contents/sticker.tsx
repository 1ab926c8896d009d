import { View } from 'react-native';
import { stickerBox } from '@/features/emoji/stickers/sticker-size';
import { StickerView } from '@/features/emoji/stickers/sticker-view';
import { useChatState } from '../contract';
import type { ContentProps, ContentView } from './view';

export const stickerView: ContentView = {
  Body: StickerBody,
  height: ({ sticker }) => (sticker ? stickerBox(sticker).height : 0),
  isBare: () => true,
};

function StickerBody({ row }: ContentProps) {
  const selecting = useChatState((state) => state.selectedIds !== null);
  return row.sticker ? (
    <View pointerEvents={selecting ? 'none' : 'auto'}>
      <StickerView sticker={row.sticker} />
    </View>
  ) : null;
}
