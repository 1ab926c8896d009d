import { expect, test, vi } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';

vi.mock('@/store/message-store', () => ({ useMessageStore: {} }));
const { findReplyKeyboardRow } = await import('./reply-keyboard');

const keyboard = { rows: [[{ text: 'Да', webApp: null }]], resize: false, placeholder: null };
const said = { isOwn: false, botMarkup: null } as MessageRow;
const own = { isOwn: true } as MessageRow;
const offers = { ...said, botMarkup: { reply: { ...keyboard, oneTime: false } } } as MessageRow;
const asksOnce = { ...said, botMarkup: { reply: { ...keyboard, oneTime: true } } } as MessageRow;
const removes = { ...said, botMarkup: { reply: null, removeReply: true } } as MessageRow;

test.each([
  ['no message', [own, said, { ...offers, isDeleted: true }], undefined],
  ['an older keyboard', [own, said, offers, removes], offers],
  ['a later removal', [said, removes, offers], null],
  ['a one-time keyboard', [said, asksOnce], asksOnce],
  ['an answer to a one-time keyboard', [own, asksOnce, offers], null],
])('%s decides which keyboard is active', (_what, rows, deciding) => {
  expect(findReplyKeyboardRow(rows)).toBe(deciding);
});
