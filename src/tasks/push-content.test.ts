import { expect, test } from 'vitest';
import { parseCounts, parseEnvelopes, parsePreviews } from './push-content';
import { beginPushLocalWrite, waitForPushLocalWrites } from './push-writes';

const envelope = { id: 'm', conversationId: 'c', sequence: '5', clientMessageId: 'x', createdAt: '2030' };

test.each([
  [
    'previews',
    parsePreviews,
    [
      { conversationId: 'c', text: 'a', sentAt: '2030' },
      { conversationId: 'c', text: '' },
    ],
  ],
  ['envelopes', parseEnvelopes, [envelope, { ...envelope, clientMessageId: undefined }, null, 'text']],
  [
    'unread counts',
    parseCounts,
    [
      { conversationId: 'c', unreadCount: 1, inboxRevision: '1234567890123456789' },
      { conversationId: 'c', unreadCount: '1', inboxRevision: '1' },
      { conversationId: 'c', unreadCount: 1, inboxRevision: '12345678901234567890' },
    ],
  ],
])('only complete %s are read from a push', (_what, parse, items) => {
  expect(parse(JSON.stringify(items))).toHaveLength(1);
  for (const text of [undefined, '', 'no json', '{}']) expect(parse(text)).toEqual([]);
});

test('fields missing from a pushed message have their default values', () => {
  const [parsed] = parseEnvelopes(JSON.stringify([{ ...envelope, senderId: 's' }]));
  expect(parsed).toMatchObject({ senderId: 's', cryptoFormat: 'STUB_V1', ciphertext: null });
});

test('a chat opened from a push also waits for writes that start while it is waiting', async () => {
  await waitForPushLocalWrites();
  const releaseFirst = beginPushLocalWrite();
  let waited = false;
  const waiting = waitForPushLocalWrites().then(() => {
    waited = true;
  });
  const releaseSecond = beginPushLocalWrite();
  releaseFirst();
  releaseFirst();
  await new Promise((resolve) => setTimeout(resolve, 5));
  expect(waited).toBe(false);
  releaseSecond();
  await waiting;
});
