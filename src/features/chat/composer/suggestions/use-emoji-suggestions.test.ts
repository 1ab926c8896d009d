// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../../../tests/helpers/page';
import { ComposerDocument } from '../composer-document';
import { useEmojiSuggestions } from './use-emoji-suggestions';

const { show } = openPage();

const Emojis = ({ message }: { message: ComposerDocument }) => useEmojiSuggestions(message).join();

test('emoji for a word appear once the user pauses, and for a draft only after an edit', async () => {
  await import('@/features/emoji/emoji-search');
  vi.useFakeTimers();
  const message = new ComposerDocument('огонь');
  show(createElement(Emojis, { message }));
  const pause = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  const getDisplayed = () => document.body.textContent;

  await pause(2000);
  expect(getDisplayed()).toBe('');
  message.changeText('ого');
  await pause(1000);
  message.changeText('огон');
  await pause(1000);
  expect(getDisplayed()).toBe('');
  await pause(300);
  expect(getDisplayed()).toContain('🔥');
  act(() => message.changeText('огон '));
  expect(getDisplayed()).toBe('');
});
