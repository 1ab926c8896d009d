import { LOCAL_NOTO_EMOJI } from '@/features/emoji/noto-images';
import { asList, asObject, asText } from '@/model/contents/values';
import { documentPath, readText, writeText } from '@/platform/files';
import { DEFAULT_QR_THEME_KEY } from './qr-themes';

/** Style of the user's QR code, stored per device. */
export interface QrStyle {
  themeKey: string;
  /** In the order of selection. */
  emojis: string[];
  /** Offset of the wallpaper. */
  ox: number;
  oy: number;
}

export const MAX_EMOJIS = 4;

const hasEmojiImage = (emoji: string) => emoji in LOCAL_NOTO_EMOJI;

export const DEFAULT_QR_STYLE: QrStyle = {
  themeKey: DEFAULT_QR_THEME_KEY,
  emojis: ['🔥', '👻', '🤩', '💸'].filter(hasEmojiImage),
  ox: 0,
  oy: 0,
};

const filePath = () => documentPath('qr-style.json');
let cachedStyle: QrStyle | null = null;

export const getCachedQrStyle = (): QrStyle | null => cachedStyle;

function parseStyle(text: string | null): QrStyle {
  const stored = asObject(JSON.parse(text || 'null'));
  const toFiniteNumber = (value: unknown) =>
    typeof value === 'number' && Number.isFinite(value) ? value : 0;
  return {
    themeKey: asText(stored?.themeKey) ?? DEFAULT_QR_STYLE.themeKey,
    emojis: Array.isArray(stored?.emojis)
      ? asList(stored.emojis)
          .flatMap((emoji) => asText(emoji) ?? [])
          .filter(hasEmojiImage)
          .slice(0, MAX_EMOJIS)
      : DEFAULT_QR_STYLE.emojis,
    ox: toFiniteNumber(stored?.ox),
    oy: toFiniteNumber(stored?.oy),
  };
}

/** A style selected while the file was being read takes precedence. */
export async function loadQrStyle(): Promise<QrStyle> {
  const stored = await readText(filePath())
    .then(parseStyle)
    .catch(() => DEFAULT_QR_STYLE);
  cachedStyle ??= stored;
  return cachedStyle;
}

export function saveQrStyle(style: QrStyle) {
  cachedStyle = style;
  // On failure the style lasts until the app closes.
  writeText(filePath(), JSON.stringify(style)).catch(() => {});
}
