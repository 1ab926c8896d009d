import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { cachePerPalette } from './palette-cache';
import { COLOR_THEMES, colorThemeById, DarkPalette, isColorThemeId, LightPalette } from './palettes';

const COLOR = /^(#[0-9a-f]{6}|rgba\(\d+, ?\d+, ?\d+, ?[\d.]+\))$/i;

test('seven themes define every colour in both schemes', () => {
  const palettes = COLOR_THEMES.flatMap((theme) => [theme.palettes.dark, theme.palettes.light]);
  expect(new Set(palettes).size).toBe(14);
  for (const palette of palettes) {
    expect(Object.keys(palette)).toHaveLength(44);
    expect(Object.values(palette).filter((color) => !COLOR.test(color))).toEqual([]);
  }
});

test('a palette is derived from its seeds', () => {
  const ocean = colorThemeById('ocean');
  expect(ocean.palettes.dark).toMatchObject({
    surfaceElevated: '#111e23',
    border: '#222f35',
    tabBarBackgroundTranslucent: 'rgba(10,20,23,0.96)',
    receiptSent: '#8dd5e0',
    bubbleLink: '#c1e8ee',
    bubbleOwnQuoteText: '#e0f4f6',
    chatBackground: '#092328',
    text: '#F2F4F7',
  });
  expect(ocean.looks.dark.patternTint).toBe('#59c2d1');
  expect(ocean.palettes.light).toMatchObject({
    bubbleOwnFill: 'rgba(19,130,126,0.14)',
    bubbleOwnMeta: '#369591',
    bubbleOwnQuoteText: '#0e625f',
    surface: '#FFFFFF',
  });
});

test('an unknown ID returns the classic theme', () => {
  for (const id of ['', undefined, 7, 'Ocean']) {
    expect(isColorThemeId(id)).toBe(false);
    expect(colorThemeById(id).palettes).toEqual({ dark: DarkPalette, light: LightPalette });
  }
  expect(colorThemeById('classic').palettes.dark).toBe(DarkPalette);
});

test('the app starts on the background of its default theme', () => {
  for (const file of ['app.config.ts', 'public/manifest.webmanifest', 'public/index.html']) {
    expect(readFileSync(file, 'utf8'), file).toContain(DarkPalette.background);
  }
});

test('styles are created once per palette', () => {
  let createCount = 0;
  const factory = (colors: typeof DarkPalette) => {
    createCount += 1;
    return { page: { backgroundColor: colors.background } };
  };
  const stylesFor = cachePerPalette(factory);
  const dark = stylesFor(DarkPalette);
  expect(stylesFor(LightPalette)).not.toBe(dark);
  expect(stylesFor(DarkPalette)).toBe(dark);
  expect(createCount).toBe(2);
  expect(cachePerPalette(factory)(DarkPalette)).not.toBe(dark);
});
