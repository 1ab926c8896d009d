import { expect, test, vi } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';

vi.mock('@/store/message-store', () => ({ useMessageStore: {} }));
const { decidingRow } = await import('./reply-keyboard');

const keyboard = { rows: [[{ text: 'Да', webApp: null }]], resize: false, placeholder: null };
const said = { isOwn: false, botMarkup: null } as MessageRow;
const own = { isOwn: true } as MessageRow;
const offers = { ...said, botMarkup: { reply: { ...keyboard, oneTime: false } } } as MessageRow;
const asksOnce = { ...said, botMarkup: { reply: { ...keyboard, oneTime: true } } } as MessageRow;
const removes = { ...said, botMarkup: { reply: null, removeReply: true } } as MessageRow;

test.each([
  ['nothing that tells', [own, said, { ...offers, isDeleted: true }], undefined],
  ['an older keyboard', [own, said, offers, removes], offers],
  ['a removal after it', [said, removes, offers], null],
  ['a question for one answer', [said, asksOnce], asksOnce],
  ['its answer', [own, asksOnce, offers], null],
])('%s decides which keyboard is active', (_what, rows, deciding) => {
  expect(decidingRow(rows)).toBe(deciding);
});
