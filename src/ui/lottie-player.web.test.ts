// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../tests/helpers/page';
import { LottiePlayer } from './lottie-player.web';

const showAnimation = vi.hoisted(() => vi.fn());
vi.mock('./lottie-renderer', () => ({ renderLottie: () => ({ show: showAnimation, end() {} }) }));

let setIntersecting = (_isIntersecting: boolean) => {};
vi.stubGlobal(
  'IntersectionObserver',
  class {
    constructor(callback: (changes: object[]) => void) {
      setIntersecting = (isIntersecting) => act(() => callback([{ isIntersecting }]));
    }
    observe() {}
    disconnect() {}
  },
);
const { show } = openPage();

test('an animation starts immediately, without its still frame first, and pauses only while it is out of view', () => {
  const props = { playing: true, loop: true, progress: 0.5, onLoad() {}, onError() {} };
  show(createElement(LottiePlayer, { ...props, animation: new Blob() as never }));
  for (const isVisible of [true, false, true]) setIntersecting(isVisible);
  expect(showAnimation.mock.calls.map(([{ playing }]) => playing)).toEqual([true, false, true]);
});
