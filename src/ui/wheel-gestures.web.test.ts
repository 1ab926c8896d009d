// @vitest-environment jsdom
import { act, type ComponentRef, createElement, useRef } from 'react';
import { View } from 'react-native';
import { beforeEach, expect, test, vi } from 'vitest';
import { openPage } from '../../tests/helpers/page';
import { useWheelGestures } from './wheel-gestures.web';

const { show } = openPage();
let isZoomed = false;
let calls: string[] = [];
const record = (name: string) => (value?: number) => {
  calls.push(value === undefined ? name : `${name} ${value}`);
};

function ImageViewer() {
  const layer = useRef<ComponentRef<typeof View>>(null);
  useWheelGestures(layer, {
    canMove: () => isZoomed,
    zoom: (factor) => calls.push(factor > 1 ? 'zoom in' : 'zoom out'),
    move: (dx, dy) => calls.push(`move ${dx} ${dy}`),
    swipeTo: record('swipe'),
    turnPage: record('turn'),
    springBack: record('back'),
  });
  return createElement(View, { ref: layer, testID: 'layer' });
}

/** Sends a horizontal or vertical wheel event, with the fields that browsers set. */
function wheel(deltaX: number, deltaY = 0, more: object = {}) {
  const event = new WheelEvent('wheel', { deltaX, deltaY, cancelable: true, ...more });
  Object.assign(event, { wheelDeltaY: -3 * deltaY });
  act(() => void document.querySelector('[data-testid=layer]')!.dispatchEvent(event));
  return event;
}

beforeEach(() => {
  vi.useFakeTimers();
  isZoomed = false;
  calls = [];
  show(createElement(ImageViewer));
});

test('two swipes turn two pages, even while the first one still has momentum', () => {
  for (const push of [50, 80, 40, 20, 10, 5, 60, 90, 30]) {
    wheel(push);
    vi.advanceTimersByTime(60);
  }
  vi.advanceTimersByTime(200);
  expect(calls).toEqual(['swipe -50', 'turn 1', 'swipe -60', 'turn 1']);
});

test('a turning page is not interrupted by the end of its swipe, which a busy browser reports late', () => {
  for (const push of [50, 80, 20]) {
    wheel(push);
    vi.advanceTimersByTime(push === 80 ? 150 : 60);
  }
  vi.advanceTimersByTime(200);
  expect(calls).toEqual(['swipe -50', 'turn 1']);
});

test('a swipe that is too short springs back', () => {
  wheel(-70);
  vi.advanceTimersByTime(200);
  expect(calls).toEqual(['swipe 70', 'back']);
});

test('two fingers move a zoomed image, and do not zoom when they push as far as a notch of the mouse wheel', () => {
  isZoomed = true;
  wheel(3, 7);
  wheel(0, 40);
  vi.advanceTimersByTime(200);
  expect(calls).toEqual(['move -3 -7', 'move 0 -40']);
});

test('a notch of the mouse wheel and a pinch zoom the image, not the page', () => {
  expect(wheel(0, -40).defaultPrevented).toBe(true);
  expect(wheel(1, 2, { ctrlKey: true }).defaultPrevented).toBe(true);
  expect(calls).toEqual(['zoom in', 'zoom out']);
});
