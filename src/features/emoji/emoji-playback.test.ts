// @vitest-environment jsdom
import { act, createElement } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openPage } from '../../../tests/helpers/page';
import {
  markAnimatedEmojiPlayed,
  setVisibleAnimatedEmojiMessages,
  useShouldPlayAnimatedEmoji,
} from './emoji-playback';

const { show } = openPage();
beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

let isPlaying: boolean;
let stop: () => void;

function Message() {
  [isPlaying, stop] = useShouldPlayAnimatedEmoji('hello');
  return null;
}

const setVisible = (...keys: string[]) => act(() => setVisibleAnimatedEmojiMessages(keys));
const playToEnd = () =>
  act(() => {
    markAnimatedEmojiPlayed('hello');
    stop();
  });
const advance = (ms: number) => act(() => vi.advanceTimersByTime(ms));

test('a message plays to its end when it comes into view, and again after a pause', () => {
  show(createElement(Message));
  expect(isPlaying).toBe(false);
  setVisible('hello', 'another');
  expect(isPlaying).toBe(true);
  setVisible('another');
  expect(isPlaying).toBe(true);

  setVisible('hello');
  playToEnd();
  advance(29_000);
  expect(isPlaying).toBe(false);
  advance(3000);
  expect(isPlaying).toBe(true);

  playToEnd();
  setVisible();
  advance(60_000);
  expect(isPlaying).toBe(false);
});
