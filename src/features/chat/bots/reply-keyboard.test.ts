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
  ['no message', [own, plain, { ...withKeyboard, isDeleted: true }], undefined],
  ['an older keyboard', [own, plain, withKeyboard, withRemoval], withKeyboard],
  ['a later removal', [plain, withRemoval, withKeyboard], null],
  ['a one-time keyboard', [plain, withOneTimeKeyboard], withOneTimeKeyboard],
  ['a reply to a one-time keyboard', [own, withOneTimeKeyboard, withKeyboard], null],
])('%s decides which keyboard is active', (_what, rows, expected) => {
  expect(findReplyKeyboardRow(rows)).toBe(expected);
});
