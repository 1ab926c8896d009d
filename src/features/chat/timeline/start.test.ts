import { expect, test } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import type { ChatView } from '../contract';
import { chooseStart } from './start';

/** Newest first: 10 down to 1, of which 9 is the reader's own. */
const rows = Array.from({ length: 10 }, (_, index) => {
  const sequence = String(10 - index);
  return { key: `m${sequence}`, sequence, isOwn: sequence === '9' } as MessageRow;
});
const left = { key: 'm4', top: -20, messageId: 'm4' };

test.each([
  ['its first unread message', 2, '8', { place: { key: 'm8', top: 44 }, unreadAnchorKey: 'm8', readTo: 7n }],
  ['where it was left', 0, null, { place: { key: 'm4', top: -20 }, readTo: 10n }],
  ['a message asked for, with unread ones below', 2, null, { unreadAnchorKey: null, readTo: 7n }],
  ['a message asked for, with more unread ones than are loaded', 50, null, { readTo: 0n }],
])('a chat opens at %s', (_, unreadAtOpen, unreadAnchorSequence, start) => {
  const store = createStore(() => ({ unreadAtOpen, detail: null }));
  const view = { chatId: 'chat', store } as unknown as ChatView;
  const timeline = { unreadAnchorSequence } as ConversationTimeline;
  expect(chooseStart(view, timeline, rows, left)).toMatchObject({ unreadCount: unreadAtOpen, ...start });
});
