import type { StickerLink } from '@/model/contents/sticker';
import type { GifResult } from '@/model/types/stickers';

export interface EmojiPickerProps {
  onSelect(emoji: string): void;
  /** Without it the panel is a plain emoji grid. */
  onSelectGif?(gif: GifResult): void;
  onSelectSticker?(sticker: StickerLink): void;
  /** The height of the system's own area that the panel reaches down over. */
  bottomInset?: number;
  /** The host's word on whether the panel is grown; without it the panel keeps its own. */
  gifExpanded?: boolean;
  /** The panel asks to be grown, or to shrink again. */
  onGifSearchFocusChange?(expanded: boolean): void;
  onBackspace?(): void;
}

export function EmojiPicker(_props: EmojiPickerProps) {
  return null;
}
