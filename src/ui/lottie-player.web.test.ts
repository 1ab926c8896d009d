// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../tests/helpers/page';
import { LottiePlayer } from './lottie-player.web';

vi.mock('react-native', () => import('react-native-web' as string));
const shown = vi.hoisted(() => vi.fn());
vi.mock('./lottie-renderer', () => ({ renderLottie: () => ({ show: shown, end() {} }) }));

let tell = (_isIntersecting: boolean) => {};
vi.stubGlobal(
  'IntersectionObserver',
  class {
    constructor(hear: (changes: object[]) => void) {
      tell = (isIntersecting) => act(() => hear([{ isIntersecting }]));
    }
    observe() {}
    disconnect() {}
  },
);
const { show } = openPage();

test('an animation starts immediately, without its still frame first, and pauses only while it is out of view', () => {
  const wish = { playing: true, loop: true, progress: 0.5, onLoad() {}, onError() {} };
  show(createElement(LottiePlayer, { ...wish, animation: new Blob() as never }));
  for (const isSeen of [true, false, true]) tell(isSeen);
  expect(shown.mock.calls.map(([{ playing }]) => playing)).toEqual([true, false, true]);
});
