const MAX_LENGTH = 16;

const PICTOGRAPH = String.raw`\p{Extended_Pictographic}(?:\uFE0F|\p{Emoji_Modifier})?`;
const LONE_EMOJI = new RegExp(
  String.raw`^(?:\p{Regional_Indicator}{2}|[#*0-9]\uFE0F?\u20E3|${PICTOGRAPH}(?:\u200D${PICTOGRAPH})*)$`,
  'u',
);

/** Returns the emoji if the text consists of exactly one. */
export function loneEmoji(text: string): string | null {
  const trimmed = text.trim();
  return trimmed.length <= MAX_LENGTH && LONE_EMOJI.test(trimmed) ? trimmed : null;
}
