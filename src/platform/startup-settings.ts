/** Switches of this device, by their names in the theme store. They are on unless "off" is stored. */
export const SWITCH_ENTRIES = {
  quickReactionEnabled: 'quick_reaction_enabled',
  discoverEnabled: 'discover_enabled',
  animateStickers: 'animate_stickers',
  animateEmoji: 'animate_emoji',
  animateReactionMenu: 'animate_reaction_menu',
} as const;

/**
 * Entries that the first frame needs and that can therefore be read synchronously. None of them is secret:
 * browsers store them unencrypted.
 */
export const STARTUP_SETTINGS = {
  themeMode: 'theme_mode',
  chatWallpaperLight: 'chat_wallpaper_light',
  chatWallpaperDark: 'chat_wallpaper_dark',
  replySwipe: 'reply_swipe',
  sendKey: 'send_key',
  quickReactionEmoji: 'quick_reaction_emoji',
  colorTheme: 'color_theme',
  discoverTeaserHiddenUntil: 'discover_teaser_hidden_until',
  discoverFooterHiddenUntil: 'discover_footer_hidden_until',
  ...SWITCH_ENTRIES,
} as const;

export type StartupSettingKey = (typeof STARTUP_SETTINGS)[keyof typeof STARTUP_SETTINGS];
export const STARTUP_SETTING_KEYS: ReadonlySet<string> = new Set(Object.values(STARTUP_SETTINGS));
