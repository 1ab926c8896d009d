// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { useThemeStore } from '@/store/theme-store';
import { openPage } from '../../../tests/helpers/page';
import { useThemeScheme } from './use-theme';

/** Like in a browser, a media query reports a change in the next frame, unless it was read in between. */
const browser = vi.hoisted(() => {
  const system = { isDark: false };
  const frames: (() => void)[] = [];
  vi.stubGlobal('matchMedia', () => {
    let lastRead = system.isDark;
    const query = new EventTarget();
    const read = () => {
      lastRead = system.isDark;
      return lastRead;
    };
    frames.push(() => {
      if (lastRead !== system.isDark)
        query.dispatchEvent(Object.assign(new Event('change'), { matches: read() }));
    });
    return Object.defineProperty(query, 'matches', { get: read });
  });
  return {
    system,
    nextFrame() {
      for (const frame of frames) frame();
    },
  };
});
vi.mock('./system-scheme', () => import('./system-scheme.web'));
vi.mock('react-native', () => ({}));

const { show } = openPage();
const renderedSchemes: Record<string, string> = {};

function Screen({ name }: { name: string }) {
  renderedSchemes[name] = useThemeScheme();
  return null;
}

const screen = (name: string) => createElement(Screen, { key: name, name });

test('a component rendered while the system changes its scheme does not keep the others from changing', () => {
  useThemeStore.getState().setMode('system');
  const title = screen('title');
  show(title);
  browser.system.isDark = true;
  show(title, screen('message'));
  act(browser.nextFrame);
  expect(renderedSchemes).toEqual({ title: 'dark', message: 'dark' });
});
