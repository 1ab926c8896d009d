// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { useThemeStore } from '@/store/theme-store';
import { openPage } from '../../../tests/helpers/page';
import { useThemeScheme } from './use-theme';

/** Like in a browser, a media query reports a change in the next frame, unless it was read in between. */
const browser = vi.hoisted(() => {
  const now = { isDark: false };
  const frames: (() => void)[] = [];
  vi.stubGlobal('matchMedia', () => {
    let known = now.isDark;
    const query = new EventTarget();
    const ask = () => {
      known = now.isDark;
      return known;
    };
    frames.push(() => {
      if (known !== now.isDark) query.dispatchEvent(Object.assign(new Event('change'), { matches: ask() }));
    });
    return Object.defineProperty(query, 'matches', { get: ask });
  });
  return {
    now,
    nextFrame() {
      for (const frame of frames) frame();
    },
  };
});
vi.mock('./system-scheme', () => import('./system-scheme.web'));
vi.mock('react-native', () => ({}));

const { show } = openPage();
const drawn: Record<string, string> = {};

function Screen({ name }: { name: string }) {
  drawn[name] = useThemeScheme();
  return null;
}

const screen = (name: string) => createElement(Screen, { key: name, name });

test('a component rendered while the system changes its scheme does not keep the others from changing', () => {
  useThemeStore.getState().setMode('system');
  const title = screen('title');
  show(title);
  browser.now.isDark = true;
  show(title, screen('message'));
  act(browser.nextFrame);
  expect(drawn).toEqual({ title: 'dark', message: 'dark' });
});
