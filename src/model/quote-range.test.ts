import { expect, test } from 'vitest';
import {
  appendQuoteRange,
  locateQuote,
  quotedFragment,
  splitQuoteRange,
  stripQuoteRange,
} from './quote-range';

test('the quote suffix has the format that other clients read', () => {
  expect(appendQuoteRange('Да', { start: 0, length: 1 })).toBe('Да\u2063\u200B\u2060\u200C\u2063');
  expect(appendQuoteRange('', { start: 5, length: 3 })).toBe(
    '\u2063\u200C\u200B\u200C\u2060\u200C\u200C\u2063',
  );
  expect(appendQuoteRange('Да', { start: 2, length: 0 })).toBe('Да');
});

test('only white space may follow the quote suffix', () => {
  const text = appendQuoteRange('Да', { start: 2, length: 4 });
  expect(splitQuoteRange(`${text} \n`)).toEqual({ text: 'Да', range: { start: 2, length: 4 } });
  expect(stripQuoteRange(`${text}!`)).toBe(`${text}!`);
});

test('a quoted fragment is found again in the original message', () => {
  const original = '😀 Привет,  (мир)!';
  const range = locateQuote(original, ' Привет, (мир ');
  expect(range).toEqual({ start: 3, length: 13 });
  expect(quotedFragment(appendQuoteRange('Да', range), original)).toBe('Привет,  (мир');
  expect(quotedFragment(appendQuoteRange('Да', { start: 3, length: 99 }), original)).toBeNull();
  expect(locateQuote(original, '  ')).toBeNull();
});

test('a selection from a checklist is located without its checkboxes', () => {
  expect(locateQuote('☐ хлеб\n☑ соль\n☐ мыло', ' соль\n мыло')).toEqual({ start: 9, length: 11 });
});
