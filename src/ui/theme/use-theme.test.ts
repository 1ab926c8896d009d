// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { useThemeStore } from '@/store/theme-store';
import { openPage } from '../../../tests/helpers/page';
import { makeStyles } from './make-styles';
import { colorThemeById } from './palettes';
import { useTheme } from './use-theme';

/** A phone in the light scheme. It adopts the scheme that it is given, and notifies every listener. */
const phone = vi.hoisted(() => {
  const listeners = new Set<() => void>();
  let chosenScheme = 'unspecified';
  return {
    getColorScheme: () => (chosenScheme === 'unspecified' ? 'light' : chosenScheme),
    setColorScheme(scheme: string) {
      chosenScheme = scheme;
      for (const listener of [...listeners]) listener();
    },
    addChangeListener(listener: () => void) {
      listeners.add(listener);
      return { remove: () => listeners.delete(listener) };
    },
  };
});
vi.mock('react-native', () => ({
  Appearance: phone,
  StyleSheet: { create: (styles: object) => ({ ...styles }) },
}));

const { show } = openPage();

const useStyles = makeStyles((colors) => ({ page: { backgroundColor: colors.background } }));
const renderedStyles: object[] = [];

function Screen() {
  const styles = useStyles();
  expect(styles.page.backgroundColor).toBe(useTheme().colors.background);
  renderedStyles.push(styles);
  return null;
}

test('a theme change renders the screen once, with styles created once per palette', () => {
  const { setMode, setColorTheme, setQuickReactionEmoji } = useThemeStore.getState();
  show(createElement(Screen));
  act(() => setMode('light'));
  act(() => setMode('system')); // the phone is light, too
  act(() => setColorTheme('neon'));
  act(() => setQuickReactionEmoji('🔥'));
  act(() => setColorTheme('classic'));
  act(() => setMode('dark'));

  const [dark, light, neon] = renderedStyles;
  expect(renderedStyles).toEqual([dark, light, neon, light, dark]);
  expect(renderedStyles[3]).toBe(light);
  expect(renderedStyles[4]).toBe(dark);
  const { palettes } = colorThemeById('neon');
  expect(neon).toEqual({ page: { backgroundColor: palettes.light.background } });
});
