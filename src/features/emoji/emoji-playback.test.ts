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

let plays: boolean;
let stop: () => void;

function Message() {
  [plays, stop] = useShouldPlayAnimatedEmoji('hello');
  return null;
}

const see = (...keys: string[]) => act(() => setVisibleAnimatedEmojiMessages(keys));
const playToEnd = () =>
  act(() => {
    markAnimatedEmojiPlayed('hello');
    stop();
  });
const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms));

test('a message plays to its end when it comes into view, and again after a pause', () => {
  show(createElement(Message));
  expect(plays).toBe(false);
  see('hello', 'another');
  expect(plays).toBe(true);
  see('another');
  expect(plays).toBe(true);

  see('hello');
  playToEnd();
  pass(29_000);
  expect(plays).toBe(false);
  pass(3000);
  expect(plays).toBe(true);

  playToEnd();
  see();
  pass(60_000);
  expect(plays).toBe(false);
});
