import { expect, test } from 'vitest';
import { appendQuoteRange } from '@/model/quote-range';
import type { MessageRow } from '@/model/types/timeline';
import { EMPTY_PEOPLE } from '../chat-view';
import { getReplyQuote } from './reply-quote';

const people = { ...EMPTY_PEOPLE, names: { anna: 'Анна' } };
const original = { senderId: 'anna', renderText: '[b]Идём[/b] в кино?' } as MessageRow;

test.each([
  ['the whole message without its markup', 'Да', original, { label: 'Анна', text: 'Идём в кино?' }],
  [
    'the selected words',
    appendQuoteRange('Да', { start: 7, length: 4 }),
    original,
    { label: 'Анна', text: 'кино' },
  ],
  [
    'the selected words of an indented text',
    appendQuoteRange('Да', { start: 9, length: 4 }),
    { ...original, renderText: '  Идём в кино?' },
    { label: 'Анна', text: 'кино' },
  ],
  [
    'words that an edit has removed',
    appendQuoteRange('Да', { start: 7, length: 40 }),
    original,
    { label: 'Анна', text: 'Идём в кино?' },
  ],
  [
    'a message whose words changed after they were selected',
    appendQuoteRange('Да', { start: 7, length: 4 }),
    { ...original, renderText: 'Не идём в кино?', editedAt: '2026-05-02T00:00:00.000Z' },
    { label: 'Анна', text: 'Не идём в кино?' },
  ],
  [
    'words that were selected after an edit',
    appendQuoteRange('Да', { start: 7, length: 4 }),
    { ...original, editedAt: '2026-04-30T00:00:00.000Z' },
    { label: 'Анна', text: 'кино' },
  ],
  ['a deleted message', 'Да', { ...original, isDeleted: true }, { label: 'Анна', text: 'Сообщение удалено' }],
  ["the user's own message", 'Да', { ...original, isOwn: true }, { label: 'Вы', text: 'Идём в кино?' }],
  ['a message that cannot be found', 'Да', undefined, { label: 'Ответ', text: 'Сообщение' }],
])('a reply shows %s', (_, renderText, message, quote) => {
  const row = { renderText, createdAt: '2026-05-01T00:00:00.000Z' } as MessageRow;
  expect(getReplyQuote(row, message, null, people)).toEqual(quote);
});
