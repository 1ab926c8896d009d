import { stickerBox } from '@/features/emoji/stickers/sticker-size';
import { StickerView } from '@/features/emoji/stickers/sticker-view';
import { DisabledWhileSelecting } from '../bubble/bubble-button';
import type { ContentProps, MessageRenderer } from '../bubble/message-renderer';

export const stickerRenderer: MessageRenderer = {
  Body: StickerBody,
  height: ({ sticker }) => (sticker ? stickerBox(sticker).height : 0),
  isBare: () => true,
};

function StickerBody({ row }: ContentProps) {
  return row.sticker ? (
    <DisabledWhileSelecting>
      <StickerView sticker={row.sticker} />
    </DisabledWhileSelecting>
  ) : null;
}
