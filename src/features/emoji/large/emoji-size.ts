import { NOTO_ANIMATION_DURATIONS } from '../noto-animations';

const SIZES = { one: 52, few: 26, many: 14 };
const DESKTOP_SIZES = { one: 56, few: 30, many: 17 };

export const EMOJI_GAP = 2;
export const DESKTOP_EMOJI_GAP = 4;

/** The fewer emoji a message has, the larger they are. */
export function emojiSize(count: number, desktop: boolean): number {
  const { one, few, many } = desktop ? DESKTOP_SIZES : SIZES;
  if (count === 1) return one;
  return count <= 3 ? few : many;
}

/** Animated emoji need space around them. */
export const emojiBoxSize = (emoji: string, size: number): number =>
  NOTO_ANIMATION_DURATIONS[emoji] ? 2 * size : size;

/** The emoji fit in one line in all but the narrowest windows. */
export function emojiLineHeight(emojis: string[], desktop: boolean): number {
  const size = emojiSize(emojis.length, desktop);
  return Math.max(...emojis.map((emoji) => emojiBoxSize(emoji, size)));
}
