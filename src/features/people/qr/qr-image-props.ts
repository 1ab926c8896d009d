import type { Ref } from 'react';
import { buildEmojiSeeds, type EmojiProjection, type EmojiSeed, projectEmoji } from './emoji-wallpaper';
import type { QrMatrix } from './qr-matrix';
import type { QrTheme } from './qr-themes';

export interface QrImageHandle {
  /** Returns a PNG in base64. */
  render(): Promise<string>;
}

/** The whole screen as it is saved: like the modal, but without its buttons. */
export interface QrImageProps {
  ref: Ref<QrImageHandle>;
  width: number;
  height: number;
  theme: QrTheme;
  emojis: readonly string[];
  /** Offset of the wallpaper in the saved image. */
  offset: { x: number; y: number };
  matrix: QrMatrix;
  label: string;
  card: { x: number; y: number; width: number };
}

const MAX_IMAGE_WIDTH = 1440;

export const getQrImageScale = (width: number) => Math.min(3, MAX_IMAGE_WIDTH / width);

const MIN_OPACITY = 0.02;

export const projectVisibleEmojis = ({
  emojis,
  offset,
  width,
  height,
}: QrImageProps): (EmojiSeed & EmojiProjection)[] =>
  buildEmojiSeeds(emojis, width, height)
    .map((seed) => ({ ...seed, ...projectEmoji(seed.baseX, seed.baseY, offset.x, offset.y, width, height) }))
    .filter(({ opacity }) => opacity > MIN_OPACITY);
