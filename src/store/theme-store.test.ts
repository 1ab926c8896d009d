import { beforeEach, expect, test, vi } from 'vitest';

/** The store reads its entries once, when it is created, so each case gets its own device and store. */
async function openStore(entries: Record<string, string> = {}) {
  const device = await import('@/platform/secure-store');
  for (const [name, text] of Object.entries(entries)) await device.setItem(name, text);
  const { useThemeStore } = await import('./theme-store');
  return { store: useThemeStore, device };
}

beforeEach(() => vi.resetModules());

const PATTERN_1 = { choice: { kind: 'pattern', id: 1 }, photo: null, color: null };
const PATTERN_2 = { choice: { kind: 'pattern', id: 2 }, photo: null, color: null };

test('a new device starts with the defaults', async () => {
  const { store } = await openStore();
  expect(store.getState()).toMatchObject({
    mode: 'dark',
    colorTheme: 'classic',
    replySwipe: 'left',
    quickReactionEnabled: true,
    quickReactionEmoji: '👍',
    discoverEnabled: true,
    animateStickers: true,
    wallpapers: { light: PATTERN_1, dark: PATTERN_2 },
  });
});

test.each([
  ['theme_mode', 'system', { mode: 'system' }],
  ['theme_mode', 'auto', { mode: 'dark' }],
  ['color_theme', 'neon', { colorTheme: 'neon' }],
  ['color_theme', 'Neon', { colorTheme: 'classic' }],
  ['reply_swipe', 'right', { replySwipe: 'right' }],
  ['quick_reaction_enabled', 'false', { quickReactionEnabled: true }],
  ['quick_reaction_enabled', 'off', { quickReactionEnabled: false }],
  ['quick_reaction_emoji', '', { quickReactionEmoji: '👍' }],
])('%s "%s" is read as %o', async (entry, text, expected) => {
  const { store } = await openStore({ [entry]: text });
  expect(store.getState()).toMatchObject(expected);
});

const BLUE = { color: '#0000ff', color2: null };

async function readWallpapers(stored: string | object) {
  const text = typeof stored === 'string' ? stored : JSON.stringify(stored);
  const { store } = await openStore({ chat_wallpaper_light: text });
  return store.getState().wallpapers;
}

test.each([
  ['invalid JSON', '{'],
  ['a pattern that does not exist', { choice: { kind: 'pattern', id: 3 }, photo: 'a.jpg' }],
  ['a pattern id as text', { choice: { kind: 'pattern', id: '1' }, photo: 'a.jpg' }],
  ['a photo without an address', { choice: { kind: 'photo', uri: 'old.jpg' }, photo: '' }],
  ['a colour with five digits', { choice: { kind: 'color' }, color: { color: '#0000f' } }],
])('%s is replaced by the default wallpaper', async (_case, stored) => {
  expect(await readWallpapers(stored)).toEqual({ light: PATTERN_1, dark: PATTERN_2 });
});

test.each([
  [
    'a photo is displayed from the remembered address',
    { choice: { kind: 'photo', uri: 'old.jpg' }, photo: 'new.jpg', color: BLUE },
    { choice: { kind: 'photo', uri: 'new.jpg' }, photo: 'new.jpg', color: BLUE },
  ],
  [
    'an invalid second colour is ignored',
    { choice: { kind: 'color' }, color: { color: '#0000ff', color2: 'red' } },
    { choice: { kind: 'color', ...BLUE }, photo: null, color: BLUE },
  ],
])('%s', async (_title, stored, expected) => {
  expect((await readWallpapers(stored)).light).toEqual(expected);
});

test('photo and colour are remembered while a pattern is shown', async () => {
  const { store, device } = await openStore();
  const { selectPhoto, selectPattern, selectColor } = store.getState();
  selectPhoto('light');
  expect(await device.getItem('chat_wallpaper_light')).toBeNull();

  selectPhoto('light', 'sea.jpg');
  selectColor('light', BLUE);
  selectPattern('light', 2);
  selectPhoto('light');
  const setting = { choice: { kind: 'photo', uri: 'sea.jpg' }, photo: 'sea.jpg', color: BLUE };
  expect(store.getState().wallpapers).toEqual({ light: setting, dark: PATTERN_2 });
  expect(await device.getItem('chat_wallpaper_light')).toBe(JSON.stringify(setting));
  expect(await device.getItem('chat_wallpaper_dark')).toBeNull();
});
