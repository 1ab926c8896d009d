import { expect, test, vi } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';

vi.mock('@/store/message-store', () => ({ useMessageStore: {} }));
const { findReplyKeyboardRow } = await import('./reply-keyboard');

const keyboard = { rows: [[{ text: 'Да', webApp: null }]], resize: false, placeholder: null };
const plain = { isOwn: false, botMarkup: null } as MessageRow;
const own = { isOwn: true } as MessageRow;
const withKeyboard = { ...plain, botMarkup: { reply: { ...keyboard, oneTime: false } } } as MessageRow;
const withOneTimeKeyboard = { ...plain, botMarkup: { reply: { ...keyboard, oneTime: true } } } as MessageRow;
const withRemoval = { ...plain, botMarkup: { reply: null, removeReply: true } } as MessageRow;

test.each([
  [
    'unknown without a message that sets or removes one',
    [own, plain, { ...withKeyboard, isDeleted: true }],
    undefined,
  ],
  ['the newest one, even after a reply', [own, plain, withKeyboard, withRemoval], withKeyboard],
  ['none after its removal', [plain, withRemoval, withKeyboard], null],
  ['a one-time keyboard before the reply', [plain, withOneTimeKeyboard], withOneTimeKeyboard],
  ['none after the reply to a one-time keyboard', [own, withOneTimeKeyboard, withKeyboard], null],
])('the active keyboard is %s', (_what, newestFirst, expected) => {
  expect(findReplyKeyboardRow(newestFirst)).toBe(expected);
});
