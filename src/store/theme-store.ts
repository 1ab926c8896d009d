import { create } from 'zustand';
import { getItemSync, onSecureItemChange, setItem } from '@/platform/secure-store';
import { STARTUP_SETTING_KEYS, type StartupSettingKey, SWITCH_ENTRIES } from '@/platform/startup-settings';
import { SecureVaultKeys } from '@/session/secure-vault';

const COLOR_THEME_IDS = ['classic', 'ocean', 'forest', 'sunset', 'lavender', 'neon', 'graphite'] as const;
export type ColorThemeId = (typeof COLOR_THEME_IDS)[number];
export const DEFAULT_COLOR_THEME: ColorThemeId = 'classic';

export function isColorThemeId(value: unknown): value is ColorThemeId {
  return (COLOR_THEME_IDS as readonly unknown[]).includes(value);
}

export type ThemeMode = 'light' | 'dark' | 'system';
export type ThemeScheme = 'light' | 'dark';
export type WallpaperPatternId = 1 | 2;

/** A solid colour, or a diagonal gradient if there is a second one. */
export interface WallpaperColor {
  color: string;
  color2: string | null;
}

export type WallpaperChoice =
  | { kind: 'pattern'; id: WallpaperPatternId }
  /** The file's path, because in browsers an address expires with the page. */
  | { kind: 'photo'; uri: string }
  | ({ kind: 'color' } & WallpaperColor);

export interface WallpaperSetting {
  choice: WallpaperChoice;
  /** The last photo and colour, kept while something else is shown, so that they can be chosen again. */
  photo: string | null;
  color: WallpaperColor | null;
}

type Switch = keyof typeof SWITCH_ENTRIES;

interface ThemeState extends Record<Switch, boolean> {
  mode: ThemeMode;
  colorTheme: ColorThemeId;
  /** The direction in which a message is swiped to reply to it. */
  replySwipe: 'left' | 'right';
  quickReactionEmoji: string;
  wallpapers: Record<ThemeScheme, WallpaperSetting>;

  setMode(mode: ThemeMode): void;
  setColorTheme(id: ColorThemeId): void;
  setReplySwipe(side: 'left' | 'right'): void;
  setQuickReactionEmoji(emoji: string): void;
  setSwitch(name: Switch, isOn: boolean): void;
  selectPattern(scheme: ThemeScheme, id: WallpaperPatternId): void;
  /** Without an address, restores the remembered photo. */
  selectPhoto(scheme: ThemeScheme, uri?: string): void;
  selectColor(scheme: ThemeScheme, color: WallpaperColor): void;
}

const WALLPAPER_ENTRIES: Record<ThemeScheme, StartupSettingKey> = {
  light: SecureVaultKeys.chatWallpaperLight,
  dark: SecureVaultKeys.chatWallpaperDark,
};

export const DEFAULT_PATTERNS: Record<ThemeScheme, WallpaperPatternId> = { light: 1, dark: 2 };

const defaultWallpaper = (scheme: ThemeScheme): WallpaperSetting => ({
  choice: { kind: 'pattern', id: DEFAULT_PATTERNS[scheme] },
  photo: null,
  color: null,
});

/** Synchronous, so that the first frame is rendered in the chosen theme. */
export function readThemePref(entry: StartupSettingKey): string | null {
  try {
    return getItemSync(entry);
  } catch {
    return null; // no store, or an unreadable one: the defaults apply
  }
}

export function writeThemePref(entry: StartupSettingKey, text: string) {
  // A value that could not be written applies until the app closes.
  setItem(entry, text).catch(() => {});
}

const isHexColor = (value: unknown): value is string =>
  typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value);

function readColor(stored: unknown): WallpaperColor | null {
  const { color, color2 } = (stored ?? {}) as Partial<WallpaperColor>;
  return isHexColor(color) ? { color, color2: isHexColor(color2) ? color2 : null } : null;
}

function readWallpaper(scheme: ThemeScheme): WallpaperSetting {
  const text = readThemePref(WALLPAPER_ENTRIES[scheme]);
  let stored: Partial<Record<keyof WallpaperSetting, unknown>> | null = null;
  try {
    stored = text ? JSON.parse(text) : null;
  } catch {
    // A damaged entry counts as missing.
  }
  const photo = typeof stored?.photo === 'string' && stored.photo ? stored.photo : null;
  const color = readColor(stored?.color);
  const choice = (stored?.choice ?? {}) as { kind?: unknown; id?: unknown };
  if (choice.kind === 'pattern' && (choice.id === 1 || choice.id === 2)) {
    return { choice: { kind: 'pattern', id: choice.id }, photo, color };
  }
  if (choice.kind === 'photo' && photo) return { choice: { kind: 'photo', uri: photo }, photo, color };
  if (choice.kind === 'color' && color) return { choice: { kind: 'color', ...color }, photo, color };
  return defaultWallpaper(scheme);
}

function readMode(): ThemeMode {
  const text = readThemePref(SecureVaultKeys.themeMode);
  return text === 'light' || text === 'system' ? text : 'dark';
}

function readColorTheme(): ColorThemeId {
  const text = readThemePref(SecureVaultKeys.colorTheme);
  return isColorThemeId(text) ? text : DEFAULT_COLOR_THEME;
}

const readReplySwipe = (): ThemeState['replySwipe'] =>
  readThemePref(SecureVaultKeys.replySwipe) === 'right' ? 'right' : 'left';

const readSwitches = () =>
  Object.fromEntries(
    Object.entries(SWITCH_ENTRIES).map(([name, entry]) => [name, readThemePref(entry) !== 'off']),
  ) as Record<Switch, boolean>;

const readAll = () => ({
  mode: readMode(),
  colorTheme: readColorTheme(),
  replySwipe: readReplySwipe(),
  quickReactionEmoji: readThemePref(SecureVaultKeys.quickReactionEmoji) || '👍',
  ...readSwitches(),
  wallpapers: { light: readWallpaper('light'), dark: readWallpaper('dark') },
});

/** How this device looks and responds to touch. Signing in or out does not change it. */
export const useThemeStore = create<ThemeState>()((set, get) => {
  function setWallpaper(scheme: ThemeScheme, change: Partial<WallpaperSetting>) {
    const { choice, photo, color } = { ...get().wallpapers[scheme], ...change };
    const setting: WallpaperSetting = { choice, photo, color };
    set((state) => ({ wallpapers: { ...state.wallpapers, [scheme]: setting } }));
    writeThemePref(WALLPAPER_ENTRIES[scheme], JSON.stringify(setting));
  }

  return {
    ...readAll(),

    setMode: (mode) => {
      set({ mode });
      writeThemePref(SecureVaultKeys.themeMode, mode);
    },
    setColorTheme: (colorTheme) => {
      set({ colorTheme });
      writeThemePref(SecureVaultKeys.colorTheme, colorTheme);
    },
    setReplySwipe: (replySwipe) => {
      set({ replySwipe });
      writeThemePref(SecureVaultKeys.replySwipe, replySwipe);
    },
    setQuickReactionEmoji: (quickReactionEmoji) => {
      set({ quickReactionEmoji });
      writeThemePref(SecureVaultKeys.quickReactionEmoji, quickReactionEmoji);
    },
    setSwitch: (name, isOn) => {
      set({ [name]: isOn });
      writeThemePref(SWITCH_ENTRIES[name], isOn ? 'on' : 'off');
    },

    selectPattern: (scheme, id) => setWallpaper(scheme, { choice: { kind: 'pattern', id } }),
    selectPhoto: (scheme, uri) => {
      const photo = uri ?? get().wallpapers[scheme].photo;
      if (photo) setWallpaper(scheme, { choice: { kind: 'photo', uri: photo }, photo });
    },
    selectColor: (scheme, { color, color2 }) =>
      setWallpaper(scheme, { choice: { kind: 'color', color, color2 }, color: { color, color2 } }),
  };
});

// Adopts what another tab has chosen, or the next choice here would overwrite it with an old wallpaper.
onSecureItemChange((name) => STARTUP_SETTING_KEYS.has(name) && useThemeStore.setState(readAll()));
