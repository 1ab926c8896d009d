import {
  type ColorThemeId,
  DEFAULT_COLOR_THEME,
  isColorThemeId,
  type ThemeScheme,
} from '@/store/theme-store';

export { type ColorThemeId, DEFAULT_COLOR_THEME, isColorThemeId };

/** The named colours of one scheme. Everything on the screen takes its colours from here. */
export interface ThemePalette {
  /** The background of screens and lists, and the window's root background. */
  background: string;
  /** Cards, screen containers, bars, pressed list items. */
  surface: string;
  /**
   * The second level of fill: pressed and active rows, secondary buttons, menus, image and thumbnail
   * placeholders, progress tracks.
   */
  surfaceElevated: string;
  /** Separators and borders of cards, fields, menus and bars; progress tracks in other people's bubbles. */
  border: string;
  /**
   * The main colour: buttons, links, active tabs, selected items, spinners, the bar of quotes in other
   * people's bubbles.
   */
  accent: string;
  /** Main text and icons. */
  text: string;
  /** Secondary text, hints, secondary icons. */
  textSecondary: string;
  /** Fill of search fields, pill-tab groups and chips. */
  searchField: string;
  /** Fill of the user's own message bubbles. */
  bubbleOwn: string;
  /** Text in own bubbles. */
  bubbleOwnText: string;
  /** Fill of other people's bubbles. */
  bubbleOther: string;
  /** Text in other people's bubbles. */
  bubbleOtherText: string;
  /** Destructive actions and error texts. */
  danger: string;
  /** The presence dot; confirmed, completed and success marks. */
  online: string;
  /**
   * The avatar colour of saved messages, spaces, and groups and channels in previews and lists; the space
   * badge.
   */
  notificationIcon: string;
  /** The avatar colour of groups without a photo in the chat list's search and suggestion rows. */
  placeholderIcon: string;
  /** The bot mark on avatars and in mention suggestions. */
  botBadge: string;
  /** The navigation rail of the wide layout. */
  tabBarBackground: string;
  /** The bottom tab bar, and the cut-out behind the feed's post button. */
  tabBarBackgroundTranslucent: string;
  /** Icons and labels of inactive tabs. */
  tabBarInactive: string;
  /** The member tag of a group owner. */
  tagOwner: string;
  /** The member tag of an administrator. */
  tagAdmin: string;
  /** The member tag of another member. */
  tagMember: string;
  /** The chat screen's background beneath its wallpaper. */
  chatBackground: string;
  /** Text and icons on fills of the accent colour. */
  onAccent: string;
  /** The dimming layer behind sheets and modal dialogs. */
  overlayScrim: string;
  /** Thin separators such as the card divider; pressed suggestion and menu rows. */
  divider: string;
  /** Faint fills: code spans, active formatting buttons, map placeholders, pressed rows. */
  fillSubtle: string;
  /** The accent inside own bubbles: upload rings and arrows, audio bars and fills, transcription labels. */
  bubbleOwnAccent: string;
  /**
   * Translucent fills inside own bubbles: quote blocks, link cards, icon boxes and buttons of files and
   * audio.
   */
  bubbleOwnFill: string;
  /**
   * Tracks and lines inside own bubbles: progress tracks, waveform bars, poll bars, the discussion separator.
   */
  bubbleOwnTrack: string;
  /** Time, subtitles and group read counts inside own bubbles. */
  bubbleOwnMeta: string;
  /** The border and text of the auto-delete timer badge on avatars. */
  timerBadgeInk: string;
  /** The single tick of a sent message. */
  receiptSent: string;
  /** The front tick of the double tick of a read message. */
  receiptReadFirst: string;
  /** The rear tick of that double tick. */
  receiptReadSecond: string;
  /** The side bar of quotes and link cards in own bubbles. */
  bubbleOwnQuoteBar: string;
  /** Quote titles and the forwarded label in own bubbles. */
  bubbleOwnQuoteText: string;
  /** Time and secondary text in other people's bubbles. */
  bubbleOtherMeta: string;
  /** Links, mentions, hashtags, checklist marks and bot commands in bubbles. */
  bubbleLink: string;
  /** The fill of quotes and link cards in other people's bubbles. */
  bubbleOtherQuoteFill: string;
  /** The translucent fill of the chat's composer bar and notice pills over the wallpaper. */
  chatChrome: string;
  /** Hairline separators inside bubbles, in sheets and between list rows. */
  hairline: string;
  /** The warning colour: failed-send notes and the retry label. */
  highlight: string;
}

export const DarkPalette: ThemePalette = {
  background: '#0D1521',
  surface: '#182233',
  surfaceElevated: '#151F2D',
  border: '#202B3A',
  accent: '#3D9BF5',
  text: '#F2F4F7',
  textSecondary: '#8B96A8',
  searchField: 'rgba(255, 255, 255, 0.08)',
  bubbleOwn: '#2B5278',
  bubbleOwnText: '#FFFFFF',
  bubbleOther: '#1F2C34',
  bubbleOtherText: '#F5F7FA',
  danger: '#FF6B6B',
  online: '#2ECC71',
  notificationIcon: '#5B9BF0',
  placeholderIcon: '#5A6472',
  botBadge: '#8E6CEF',
  tabBarBackground: '#182233',
  tabBarBackgroundTranslucent: 'rgba(13,21,33,0.96)',
  tabBarInactive: '#6B7480',
  tagOwner: '#9B6BFF',
  tagAdmin: '#3C9FFE',
  tagMember: '#2ECC71',
  chatBackground: '#101C2B',
  onAccent: '#FFFFFF',
  overlayScrim: 'rgba(0,0,0,0.5)',
  divider: 'rgba(255,255,255,0.06)',
  fillSubtle: 'rgba(255,255,255,0.12)',
  bubbleOwnAccent: '#FFFFFF',
  bubbleOwnFill: 'rgba(255,255,255,0.2)',
  bubbleOwnTrack: 'rgba(255,255,255,0.35)',
  bubbleOwnMeta: 'rgba(255,255,255,0.7)',
  timerBadgeInk: '#C9D3E0',
  receiptSent: '#4DB2FF',
  receiptReadFirst: '#4DB2FF',
  receiptReadSecond: '#B58CFF',
  bubbleOwnQuoteBar: '#CFE5FF',
  bubbleOwnQuoteText: '#EAF3FF',
  bubbleOtherMeta: '#8B96A8',
  bubbleLink: '#CFE5FF',
  bubbleOtherQuoteFill: 'rgba(255,255,255,0.05)',
  chatChrome: 'rgba(24,34,51,0.88)',
  hairline: 'rgba(255,255,255,0.12)',
  highlight: '#FFD54F',
};

export const LightPalette: ThemePalette = {
  background: '#F1F3F6',
  surface: '#FFFFFF',
  surfaceElevated: '#FFFFFF',
  border: '#E3E6EB',
  accent: '#2A8BEB',
  text: '#111418',
  textSecondary: '#6B7480',
  searchField: 'rgba(0, 0, 0, 0.05)',
  bubbleOwn: '#E1F5D0',
  bubbleOwnText: '#111418',
  bubbleOther: '#FFFFFF',
  bubbleOtherText: '#111418',
  danger: '#E5484D',
  online: '#25A85A',
  notificationIcon: '#5B9BF0',
  placeholderIcon: '#9AA3AF',
  botBadge: '#8E6CEF',
  tabBarBackground: '#FFFFFF',
  tabBarBackgroundTranslucent: 'rgba(255,255,255,0.97)',
  tabBarInactive: '#8A93A0',
  tagOwner: '#8A55F0',
  tagAdmin: '#2A8BEB',
  tagMember: '#25A85A',
  chatBackground: '#DCEBC4',
  onAccent: '#FFFFFF',
  overlayScrim: 'rgba(0,0,0,0.35)',
  divider: 'rgba(0,0,0,0.06)',
  fillSubtle: 'rgba(0,0,0,0.06)',
  bubbleOwnAccent: '#3FA34D',
  bubbleOwnFill: 'rgba(63,163,77,0.14)',
  bubbleOwnTrack: 'rgba(63,163,77,0.35)',
  bubbleOwnMeta: '#5E9E5A',
  timerBadgeInk: '#3B4656',
  receiptSent: '#1E88E5',
  receiptReadFirst: '#1E88E5',
  receiptReadSecond: '#8E44D8',
  bubbleOwnQuoteBar: '#3FA34D',
  bubbleOwnQuoteText: '#2E7D32',
  bubbleOtherMeta: '#8A93A0',
  bubbleLink: '#2A8BEB',
  bubbleOtherQuoteFill: 'rgba(42,139,235,0.08)',
  chatChrome: 'rgba(255,255,255,0.92)',
  hairline: 'rgba(0,0,0,0.08)',
  highlight: '#8A5A00',
};
/** How a colour theme draws the background of a pattern or photo wallpaper. */
export interface WallpaperLook {
  /** A vertical gradient, top to bottom. */
  base: readonly string[];
  glows: readonly WallpaperGlow[];
  /** One colour for the whole pattern; null keeps the colour of each layer. */
  patternTint: string | null;
  /** Multiplies the opacity of each layer. */
  patternOpacity: number;
  /** Overlay on a photo. */
  photoDim: string | null;
}

/** An ellipse of light; centre and radii are fractions of the width and height. */
export interface WallpaperGlow {
  cx: number;
  cy: number;
  rx: number;
  ry: number;
  color: string;
  /** At the centre; it fades to zero at the edge. */
  opacity: number;
}

export const WALLPAPER_LOOKS: Record<ThemeScheme, WallpaperLook> = {
  dark: {
    base: ['#0C1C38', '#0E1D3E', '#0E1E42'],
    glows: [
      { cx: 0.95, cy: 0.17, rx: 0.55, ry: 0.3, color: '#5B2FB8', opacity: 0.5 },
      { cx: 0.02, cy: 0.7, rx: 0.6, ry: 0.3, color: '#4A2A9E', opacity: 0.5 },
      { cx: 0.98, cy: 0.95, rx: 0.6, ry: 0.3, color: '#6A35C4', opacity: 0.45 },
    ],
    patternTint: null,
    patternOpacity: 1,
    photoDim: 'rgba(0,0,0,0.25)',
  },
  light: {
    base: ['#E3EDB6', '#CFE5B0', '#B5DBAE'],
    glows: [
      { cx: 0.95, cy: 0.12, rx: 0.6, ry: 0.3, color: '#F4F1BE', opacity: 0.8 },
      { cx: 0.02, cy: 0.6, rx: 0.6, ry: 0.35, color: '#A6D8C0', opacity: 0.6 },
      { cx: 0.98, cy: 0.95, rx: 0.6, ry: 0.3, color: '#9FD1A2', opacity: 0.6 },
    ],
    patternTint: '#4E7A48',
    patternOpacity: 0.5,
    photoDim: null,
  },
};

type ThreeColors = readonly [string, string, string];

/** The few colours from which a theme's whole palette is derived. */
interface DarkSeed {
  accent: string;
  bubbleOwn: string;
  background: string;
  surface: string;
  bubbleOther: string;
  gradient: ThreeColors;
  glows: ThreeColors;
}

interface LightSeed {
  accent: string;
  bubbleOwn: string;
  /** Accents and secondary text in the user's own bubbles. */
  ownInk: string;
  background: string;
  gradient: ThreeColors;
  glows: ThreeColors;
  patternTint: string;
}

const SEEDS: Record<Exclude<ColorThemeId, 'classic'>, { label: string; dark: DarkSeed; light: LightSeed }> = {
  ocean: {
    label: 'Океан',
    dark: {
      accent: '#2FB3C6',
      bubbleOwn: '#1E6A75',
      background: '#0A1417',
      surface: '#142228',
      bubbleOther: '#1B2A30',
      gradient: ['#06191E', '#092328', '#0B2B30'],
      glows: ['#127C86', '#0F5E73', '#1A8A8A'],
    },
    light: {
      accent: '#1A9FB0',
      bubbleOwn: '#D3F3F0',
      ownInk: '#13827E',
      background: '#EDF4F5',
      gradient: ['#BDE8EC', '#9FD9DE', '#80C9CF'],
      glows: ['#E6FAF7', '#7CC2E0', '#9FE0D2'],
      patternTint: '#2C7A80',
    },
  },
  forest: {
    label: 'Лес',
    dark: {
      accent: '#4CC36A',
      bubbleOwn: '#1F5A34',
      background: '#0B120D',
      surface: '#152017',
      bubbleOther: '#1C2920',
      gradient: ['#09180E', '#0D2013', '#102717'],
      glows: ['#1E6B3A', '#2E5A1E', '#1F7A4A'],
    },
    light: {
      accent: '#2E9E4F',
      bubbleOwn: '#E0F6C6',
      ownInk: '#3B9437',
      background: '#EFF4ED',
      gradient: ['#DDEBBF', '#C7E2AF', '#AFD7A4'],
      glows: ['#F2F0C2', '#9BD3A8', '#BFE3A0'],
      patternTint: '#4E7A48',
    },
  },
  sunset: {
    label: 'Закат',
    dark: {
      accent: '#F06A8A',
      bubbleOwn: '#8E3652',
      background: '#140C10',
      surface: '#22151B',
      bubbleOther: '#2A1B22',
      gradient: ['#1D0D15', '#250F1B', '#2B111F'],
      glows: ['#8C2A4E', '#A0442E', '#7A2A6A'],
    },
    light: {
      accent: '#DE5578',
      bubbleOwn: '#FCE2E9',
      ownInk: '#C4436A',
      background: '#F7EFF1',
      gradient: ['#FBCBB5', '#F6ABB9', '#E8A8D8'],
      glows: ['#FFE3C2', '#D9A2F0', '#FFC2C2'],
      patternTint: '#A0485E',
    },
  },
  lavender: {
    label: 'Лаванда',
    dark: {
      accent: '#9B7BF0',
      bubbleOwn: '#4F3C98',
      background: '#100D19',
      surface: '#1B1727',
      bubbleOther: '#231F32',
      gradient: ['#130E25', '#17112D', '#1B1335'],
      glows: ['#5B2FB8', '#7A3FD0', '#4A2A9E'],
    },
    light: {
      accent: '#7A5AF0',
      bubbleOwn: '#EBE5FF',
      ownInk: '#6A4FD8',
      background: '#F2F0F8',
      gradient: ['#DACDF8', '#CAB9F2', '#BAA7EC'],
      glows: ['#F1E6FF', '#A9C2F5', '#E0C8FA'],
      patternTint: '#6650A8',
    },
  },
  neon: {
    label: 'Неон',
    dark: {
      accent: '#C25CFF',
      bubbleOwn: '#6522C0',
      background: '#0D0A18',
      surface: '#191428',
      bubbleOther: '#221D33',
      gradient: ['#0E0820', '#140A2C', '#0A1030'],
      glows: ['#B0249C', '#2A3FD0', '#7A1FD0'],
    },
    light: {
      accent: '#8A3FF0',
      bubbleOwn: '#E7E2FF',
      ownInk: '#7436D6',
      background: '#F1F0F8',
      gradient: ['#A3B6FF', '#B79DF7', '#E89CC2'],
      glows: ['#FFC0D8', '#8FD0FF', '#D7A8FF'],
      patternTint: '#4E3FA0',
    },
  },
  graphite: {
    label: 'Графит',
    dark: {
      accent: '#8695AB',
      bubbleOwn: '#3A4250',
      background: '#0F1013',
      surface: '#1A1C21',
      bubbleOther: '#23262C',
      gradient: ['#111216', '#15171C', '#191B21'],
      glows: ['#2A2E36', '#30343D', '#262A31'],
    },
    light: {
      accent: '#5B6B80',
      bubbleOwn: '#E4E8ED',
      ownInk: '#4A5668',
      background: '#F0F1F3',
      gradient: ['#E2E5EA', '#D3D8DF', '#C4CAD3'],
      glows: ['#F4F6F8', '#B8C0CC', '#DCE1E8'],
      patternTint: '#5B6470',
    },
  },
};

/** Returns the red, green and blue of a "#RRGGBB" colour, from 0 to 255. */
const parseChannels = (color: string) =>
  [1, 3, 5].map((start) => Number.parseInt(color.slice(start, start + 2), 16));

/** Returns the colour that is `amount` (0 to 1) of the way between two "#RRGGBB" colours. */
export function mix(from: string, to: string, amount: number): string {
  const target = parseChannels(to);
  const mixed = parseChannels(from).map((channel, i) =>
    Math.round(channel + (target[i]! - channel) * amount),
  );
  return `#${mixed.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;
}

/** Adds an opacity to a "#RRGGBB" colour. */
export function translucent(color: string, opacity: number): string {
  return `rgba(${parseChannels(color).join(',')},${opacity})`;
}

const WHITE = '#FFFFFF';

function darkPalette(seed: DarkSeed): ThemePalette {
  const { accent, background, surface, bubbleOwn, bubbleOther } = seed;
  return {
    ...DarkPalette,
    background,
    surface,
    accent,
    bubbleOwn,
    bubbleOther,
    surfaceElevated: mix(background, surface, 0.7),
    border: mix(surface, WHITE, 0.06),
    tabBarBackground: surface,
    tabBarBackgroundTranslucent: translucent(background, 0.96),
    tagAdmin: accent,
    chatBackground: seed.gradient[1],
    receiptSent: mix(accent, WHITE, 0.45),
    receiptReadFirst: mix(accent, WHITE, 0.45),
    bubbleOwnQuoteBar: mix(accent, WHITE, 0.7),
    bubbleLink: mix(accent, WHITE, 0.7),
    bubbleOwnQuoteText: mix(accent, WHITE, 0.85),
    chatChrome: translucent(surface, 0.88),
  };
}

function lightPalette(seed: LightSeed): ThemePalette {
  const { accent, background, bubbleOwn, ownInk } = seed;
  return {
    ...LightPalette,
    background,
    accent,
    bubbleOwn,
    tagAdmin: accent,
    bubbleLink: accent,
    chatBackground: seed.gradient[1],
    bubbleOwnAccent: ownInk,
    bubbleOwnQuoteBar: ownInk,
    bubbleOwnFill: translucent(ownInk, 0.14),
    bubbleOwnTrack: translucent(ownInk, 0.35),
    bubbleOwnMeta: mix(ownInk, WHITE, 0.15),
    bubbleOwnQuoteText: mix(ownInk, '#000000', 0.25),
    bubbleOtherQuoteFill: translucent(accent, 0.08),
  };
}

const seededGlows = (colors: ThreeColors, opacity: number): WallpaperGlow[] => [
  { cx: 0.95, cy: 0.15, rx: 0.6, ry: 0.3, color: colors[0], opacity },
  { cx: 0.02, cy: 0.65, rx: 0.6, ry: 0.32, color: colors[1], opacity },
  { cx: 0.98, cy: 0.95, rx: 0.6, ry: 0.3, color: colors[2], opacity },
];

export interface ColorTheme {
  id: ColorThemeId;
  label: string;
  /** One object each for the life of the app, as style caches use them as keys. */
  palettes: Record<ThemeScheme, ThemePalette>;
  looks: Record<ThemeScheme, WallpaperLook>;
}

const CLASSIC: ColorTheme = {
  id: 'classic',
  label: 'Классическая',
  palettes: { dark: DarkPalette, light: LightPalette },
  looks: WALLPAPER_LOOKS,
};

/** In the order of the appearance settings. */
export const COLOR_THEMES: readonly ColorTheme[] = [
  CLASSIC,
  ...Object.entries(SEEDS).map(
    ([id, { label, dark, light }]): ColorTheme => ({
      id: id as ColorThemeId,
      label,
      palettes: { dark: darkPalette(dark), light: lightPalette(light) },
      looks: {
        dark: {
          base: dark.gradient,
          glows: seededGlows(dark.glows, 0.45),
          patternTint: mix(dark.accent, WHITE, 0.2),
          patternOpacity: 0.35,
          photoDim: WALLPAPER_LOOKS.dark.photoDim,
        },
        light: {
          base: light.gradient,
          glows: seededGlows(light.glows, 0.7),
          patternTint: light.patternTint,
          patternOpacity: 0.5,
          photoDim: WALLPAPER_LOOKS.light.photoDim,
        },
      },
    }),
  ),
];

/** Returns the classic theme for an unknown ID. */
export function colorThemeById(id: unknown): ColorTheme {
  return COLOR_THEMES.find((theme) => theme.id === id) ?? CLASSIC;
}
