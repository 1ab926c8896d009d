/**
 * Entries that the first frame needs and that therefore can be read synchronously.
 * None of them is a secret: browsers keep them in the clear.
 */
const NAMES = [
  'theme_mode',
  'chat_wallpaper_light',
  'chat_wallpaper_dark',
  'reply_swipe',
  'send_key',
  'quick_reaction_enabled',
  'quick_reaction_emoji',
  'color_theme',
  'discover_enabled',
  'animate_stickers',
  'animate_emoji',
  'animate_reaction_menu',
  'discover_teaser_hidden_until',
  'discover_footer_hidden_until',
] as const;

export type FirstFrameName = (typeof NAMES)[number];
export const FIRST_FRAME_NAMES: ReadonlySet<string> = new Set(NAMES);
