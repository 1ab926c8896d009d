import { expect, test } from 'vitest';
import type { MiniAppSession } from '@/model/types/bots';
import { DEFAULT_MINI_APP_UI, type MiniAppUi } from '@/store/mini-app-store';
import { COLOR_THEMES } from '@/ui/theme/palettes';
import { getMiniAppColors } from './colors';
import { type AvailableArea, getSheetGeometry } from './sheet-geometry';
import { resolveDragEnd, resolveTouchOwner } from './sheet-gesture-rules';

const PHONE: AvailableArea = {
  width: 390,
  height: 800,
  insets: { top: 30, bottom: 20, left: 0, right: 0 },
  keyboard: 0,
  isSeparateWindow: false,
};
const button = (position?: string) => ({ ...DEFAULT_MINI_APP_UI.mainButton, isVisible: true, position });

const compact = { expanded: false };
const fullscreen = { fullscreen: true };
const twoButtons = (position: string) => ({ mainButton: button(), secondaryButton: button(position) });

test.each<[string, Partial<AvailableArea>, Partial<MiniAppUi>, object]>([
  ['a tall sheet', {}, {}, { width: 390, height: 770, top: 30, viewport: 718 }],
  ['a compact sheet', {}, compact, { height: 440, top: 360, viewport: 388 }],
  ['with a button', {}, { ...compact, mainButton: button() }, { viewport: 292 }],
  ['with two buttons side by side', {}, { ...compact, ...twoButtons('left') }, { viewport: 292 }],
  ['with two buttons stacked', {}, { ...compact, ...twoButtons('top') }, { viewport: 236 }],
  ['full screen', {}, fullscreen, { height: 800, top: 0, viewport: 800 }],
  ['above the keyboard', { keyboard: 300 }, {}, { height: 414, top: 38, bottomInset: 348 }],
  ['full screen above the keyboard', { keyboard: 300 }, fullscreen, { height: 452, top: 0 }],
  ['compact enough to fit above the keyboard', { keyboard: 200 }, compact, { height: 440 }],
  ['a window too narrow for a popup', { width: 1024 }, {}, { isPopup: false, width: 1024 }],
  ['a popup', { width: 1025 }, compact, { isPopup: true, width: 1024, height: 736, top: 32 }],
  ['full screen in a wide window', { width: 1300 }, fullscreen, { isPopup: false, width: 1300 }],
  ['a separate window', { width: 1300, isSeparateWindow: true }, compact, { isPopup: false, height: 800 }],
])('the sheet gets the right size and position: %s', (_, area, ui, expected) => {
  expect(getSheetGeometry({ ...PHONE, ...area }, { ...DEFAULT_MINI_APP_UI, ...ui })).toMatchObject(expected);
});

test.each([
  [-41, false, 'expand'],
  [-40, false, 'stay'],
  [-300, true, 'stay'],
  [240, false, 'stay'],
  [241, true, 'minimize'],
])('after a drag by %d (expanded: %s), the sheet will %s', (distance, isExpanded, expected) => {
  expect(resolveDragEnd(distance, 800, isExpanded)).toBe(expected);
});

test.each([
  ['a short way down', [[0, 30]], true, 'undecided'],
  ['down', [[20, 31]], true, 'sheet'],
  ['down on a scrolled page', [[0, 31]], false, 'page'],
  ['upwards', [[0, -9]], true, 'page'],
  ['sideways', [[-21, 31]], true, 'page'],
  [
    'two fingers',
    [
      [0, 31],
      [9, 31],
    ],
    true,
    'page',
  ],
  ['no finger left', [], true, 'page'],
])(
  'only a touch that moves down from the top of the page drags the sheet: %s',
  (_, offsets, isPageAtTop, owner) => {
    const touches = offsets.map(([x = 0, y = 0]) => ({ absoluteX: 100 + x, absoluteY: 200 + y }));
    expect(resolveTouchOwner({ absoluteX: 100, absoluteY: 200 }, touches, isPageAtTop)).toBe(owner);
  },
);

test("the page's colours override the bot's, and those override the theme's", () => {
  const launchColors = { header: '#102030', bg: '#FFEEAA', icon: '' };
  const session = {
    launchScreen: { light: launchColors, dark: launchColors, navBarAlways: false },
  } as MiniAppSession;
  const theme = { colors: COLOR_THEMES[0]!.palettes.light, isDark: false, scheme: 'light' } as const;
  const colorsOf = (launched: Partial<MiniAppSession>, ui: Partial<MiniAppUi>) =>
    getMiniAppColors(
      {
        session: launched as MiniAppSession,
        ui: { ...DEFAULT_MINI_APP_UI, ...ui },
        reloadKey: 1,
        openedAt: 0,
      },
      theme,
    );
  expect(colorsOf(session, { headerColor: '#eeeeee' })).toMatchObject({
    header: '#eeeeee',
    title: '#111111',
    page: '#FFEEAA',
  });
  expect(colorsOf(session, {})).toMatchObject({ header: '#102030', title: '#FFFFFF', isHeaderLight: false });
  expect(colorsOf({ launchScreen: null }, {})).toMatchObject({
    header: theme.colors.surface,
    title: theme.colors.text,
    isHeaderLight: true,
  });
});
