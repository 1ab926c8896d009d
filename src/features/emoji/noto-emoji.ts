import { settings } from '@/settings';
import { NOTO_ANIMATION_DURATIONS } from './noto-animations';

/** The animated emoji. */
export const SEARCHABLE_NOTO_EMOJIS: ReadonlySet<string> = new Set(Object.keys(NOTO_ANIMATION_DURATIONS));

/** The most used emoji: the first ones in the table, and one from further down. */
export const POPULAR_NOTO_EMOJIS: ReadonlySet<string> = new Set([
  ...[...SEARCHABLE_NOTO_EMOJIS].slice(0, 188),
  '😰',
]);

const STATIC_EMOJIS =
  '☠️ 🕺 🧍 🚶 🏃 👶 🧒 🧑 👨 👩 🧓 🐶 🐭 🐹 🐰 🐨 🐯 🐷 🐵 🐔 🦆 🐗 🐴 🌻 ☀️ ⛈️ 🌙 🍏 🍌 🍑 🌶️ 🍟 🥪 🍣 🍰 🍫 🍺 🏈 🏐 🥊 🎮 🎹 🎤 🎧 🎨 🏖️ 🏔️ 📱 ⌚ 🔑 💰 💵 💳 📌 📎 🔧 🔨 🎵 🔇 ♦️ ♣️ 🔴 🟠 🟡 🟢 🔵 🟣 ⚫ ⚪'.split(
    ' ',
  );

/** All emoji with images in the app. Listed here so that a chat can render without the panel's keywords. */
export const PANEL_EMOJIS: ReadonlySet<string> = new Set([...SEARCHABLE_NOTO_EMOJIS, ...STATIC_EMOJIS]);

/** Returns the code used in the names of image files, such as "2764_fe0f" for a red heart. */
export const notoEmojiCode = (emoji: string) =>
  Array.from(emoji, (character) => character.codePointAt(0)?.toString(16)).join('_');

const getFileUrl = (emoji: string, file: string) =>
  `${settings.emojiAnimationSite}/${notoEmojiCode(emoji)}/${file}`;

export const notoEmojiWebpUrl = (emoji: string) => getFileUrl(emoji, '512.webp');
export const notoEmojiLottieUrl = (emoji: string) => getFileUrl(emoji, 'lottie.json');

const EMOJIS_LONGEST_FIRST = [...PANEL_EMOJIS].sort((a, b) => b.length - a.length);

/** Returns the emoji of a text that consists only of white space and emoji with images, otherwise null. */
export function splitNotoEmojiOnlyText(text: string): string[] | null {
  const emojis: string[] = [];
  let remaining = text.replace(/\s/g, '');
  while (remaining) {
    const next = EMOJIS_LONGEST_FIRST.find((emoji) => remaining.startsWith(emoji));
    if (!next) return null;
    emojis.push(next);
    remaining = remaining.slice(next.length);
  }
  return emojis.length > 0 ? emojis : null;
}
