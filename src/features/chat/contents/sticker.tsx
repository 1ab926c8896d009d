import { stickerBox } from '@/features/emoji/stickers/sticker-size';
import { StickerView } from '@/features/emoji/stickers/sticker-view';
import { Pickable } from '../bubble/bubble-button';
import type { ContentProps, ContentView } from '../bubble/content-view';

export const stickerView: ContentView = {
  Body: StickerBody,
  height: ({ sticker }) => (sticker ? stickerBox(sticker).height : 0),
  isBare: () => true,
};

function StickerBody({ row }: ContentProps) {
  return row.sticker ? (
    <Pickable>
      <StickerView sticker={row.sticker} />
    </Pickable>
  ) : null;
}
