import { getPalette } from '@/ui/theme/use-theme';

/** Returns the active theme's colours, under the names that pages use. */
export function miniAppThemeParams(): Record<string, string> {
  const colors = getPalette();
  return {
    bg_color: colors.background,
    secondary_bg_color: colors.surface,
    text_color: colors.text,
    hint_color: colors.textSecondary,
    link_color: colors.accent,
    button_color: colors.accent,
    button_text_color: colors.onAccent,
    header_bg_color: colors.surface,
    bottom_bar_bg_color: colors.surface,
    accent_text_color: colors.accent,
    section_bg_color: colors.surfaceElevated,
    section_header_text_color: colors.accent,
    section_separator_color: colors.border,
    subtitle_text_color: colors.textSecondary,
    destructive_text_color: colors.danger,
  };
}
