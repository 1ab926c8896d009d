import type { MiniAppEntry } from '@/store/mini-app-store';
import type { ActiveTheme } from '@/ui/theme/use-theme';

const DARK_TEXT = '#111111';
const LIGHT_TEXT = '#FFFFFF';
/** Brightest background for light text, from 0 to 255. */
const MAX_DARK_BRIGHTNESS = 150;

/** Returns a text colour that is readable on the given "#RRGGBB". */
export function getReadableTextColor(color: string): string {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((start) =>
    Number.parseInt(color.slice(start, start + 2), 16),
  );
  const perceivedBrightness = (299 * red + 587 * green + 114 * blue) / 1000;
  return perceivedBrightness > MAX_DARK_BRIGHTNESS ? DARK_TEXT : LIGHT_TEXT;
}

/** The page's own colours take precedence over the bot's, and those over the theme's. */
export function getMiniAppColors({ session, ui }: MiniAppEntry, { colors, isDark, scheme }: ActiveTheme) {
  const launchColors = session.launchScreen?.[scheme];
  const chosenHeader = ui.headerColor ?? launchColors?.header;
  return {
    page: ui.backgroundColor ?? launchColors?.bg ?? colors.background,
    header: chosenHeader ?? colors.surface,
    title: chosenHeader ? getReadableTextColor(chosenHeader) : colors.text,
    isHeaderLight: chosenHeader ? getReadableTextColor(chosenHeader) === DARK_TEXT : !isDark,
    buttonBar: ui.bottomBarColor ?? colors.surface,
  };
}

export type MiniAppColors = ReturnType<typeof getMiniAppColors>;
