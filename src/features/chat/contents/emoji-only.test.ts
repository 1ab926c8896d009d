import { expect, test } from 'vitest';
import { appendQuoteRange } from '@/model/quote-range';
import type { MessageRow } from '@/model/types/timeline';
import { getEmojiOnlyText } from './emoji-only';

const row = (renderText: string, change: Partial<MessageRow> = {}) =>
  ({
    renderText,
    attachments: [],
    pendingAttachments: [],
    forwardedFromSenderId: null,
    ...change,
  }) as unknown as MessageRow;

test.each([
  ['👍👍', true],
  ['👨‍👩‍👧 ❤️', true],
  ['🇷🇺', true],
  [appendQuoteRange('👍', { start: 0, length: 4 }), true],
  ['👍 да', false],
  ['😀😀😀😀😀😀😀', false],
  ['12', false],
  ['', false],
])('%j is displayed large: %s', (text, large) => {
  expect(getEmojiOnlyText(row(text)) !== null).toBe(large);
});

test('a forwarded emoji keeps its bubble', () => {
  expect(getEmojiOnlyText(row('👍', { forwardedFromSenderId: 'u' }))).toBeNull();
});
