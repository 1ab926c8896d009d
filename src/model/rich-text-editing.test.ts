import { expect, test } from 'vitest';
import { parseMarkup, serializeMarkup } from './markup';
import {
  applyTextEdit,
  clearFormatting,
  insertDoc,
  isStyleActive,
  linkAt,
  linkifyPastedText,
  pastedLinkEdit,
  setLink,
  toggleStyle,
  trimDoc,
} from './rich-text-editing';

test.each([
  ['typing after styled text', '[b]abc[/b]', 'abcd', 3, '[b]abcd[/b]'],
  ['typing before styled text', '[b]abc[/b]', 'xabc', 0, 'x[b]abc[/b]'],
  ['typing inside styled text', '[b]abc[/b]', 'aXbc', 1, '[b]aXbc[/b]'],
  ['deleting inside styled text', '[b]abc[/b]', 'ac', 2, '[b]ac[/b]'],
  ['typing after a link', '[url=https://a]abc[/url]', 'abcd', 3, '[url=https://a]abc[/url]d'],
  ['typing one of several equal letters', 'a[b]a[/b]', 'aaa', 1, 'aa[b]a[/b]'],
  ['replacing the end of styled text', '[b]abcd[/b]e', 'abXe', 2, '[b]abX[/b]e'],
  ['an autocorrection that adds a space', '[b]teh[/b]', 'the ', 3, '[b]the[/b] '],
  ['inserting several words at once after styled text', '[b]a[/b]', 'a, b c', 1, '[b]a,[/b] b c'],
  ['deleting everything', '[b]abc[/b]', '', 0, ''],
  ['deleting an emoji before a styled one', '👍[b]😀[/b]', '😀', 2, '[b]😀[/b]'],
])('styles are adjusted after %s', (_, before, newText, caret, after) => {
  expect(serializeMarkup(applyTextEdit(parseMarkup(before), newText, caret))).toBe(after);
});

test('a style is removed if it covers the whole selection, otherwise it is added', () => {
  const bold = parseMarkup('[b]abcdefg[/b]');
  expect(serializeMarkup(toggleStyle(bold, 'bold', 5, 2))).toBe('[b]ab[/b]cde[b]fg[/b]');
  expect(serializeMarkup(toggleStyle(parseMarkup('[b]ab[/b]cd'), 'bold', 1, 3))).toBe('[b]abc[/b]d');
  expect(serializeMarkup(clearFormatting(parseMarkup('[b][i]abc[/i][/b]'), 1, 2))).toBe(
    '[b][i]a[/i][/b]b[b][i]c[/i][/b]',
  );
});

test('a quote covers whole lines', () => {
  expect(serializeMarkup(toggleStyle(parseMarkup('l1\nl2\nl3'), 'quote', 4, 4))).toBe('l1\n[q]l2[/q]\nl3');
  const emptyFirstLine = parseMarkup('\nabc');
  expect(toggleStyle(emptyFirstLine, 'quote', 0, 0)).toBe(emptyFirstLine);
});

test('a caret right behind a styled word has its style', () => {
  const doc = parseMarkup('a[b]bc[/b]d');
  expect([1, 2, 3, 4].map((caret) => isStyleActive(doc, 'bold', caret, caret))).toEqual([
    false,
    true,
    true,
    false,
  ]);
  expect(isStyleActive(doc, 'bold', 1, 3)).toBe(true);
  expect(isStyleActive(doc, 'bold', 1, 4)).toBe(false);
});

test('links are set, read and removed', () => {
  const link = setLink(parseMarkup('abc'), 0, 3, ' https://a ');
  expect(linkAt(link, 1, 2)).toBe('https://a');
  expect(serializeMarkup(setLink(link, 1, 2))).toBe('[url=https://a]a[/url]b[url=https://a]c[/url]');
});

test.each([
  ['Read the docs here (https://a.b/c) now.', '[url=https://a.b/c]Read the docs here[/url] now.'],
  [
    'One two three four five six seven (https://a.b)',
    'One [url=https://a.b]two three four five six seven[/url]',
  ],
  ['Hello. Click here (https://a.b)', 'Hello. [url=https://a.b]Click here[/url]'],
  ['(https://a.b)', '(https://a.b)'],
  ['a (https://a) b (https://b)', '[url=https://a]a[/url] [url=https://b]b[/url]'],
])('links in the pasted text "%s" are recognized', (text, markup) => {
  expect(serializeMarkup(linkifyPastedText(text))).toBe(markup);
});

test('pasting a link moves the caret behind it', () => {
  const edit = pastedLinkEdit(parseMarkup('x '), 'x see this (https://a.b)', 2)!;
  expect(serializeMarkup(edit.doc)).toBe('x [url=https://a.b]see this[/url]');
  expect(edit.caret).toBe(10);
  expect(pastedLinkEdit(parseMarkup('x '), 'x see this', 2)).toBeNull();
});

test('styles stay in place when fragments are inserted and white space is trimmed', () => {
  const inserted = insertDoc(parseMarkup('[b]ab[/b]'), 1, 1, parseMarkup('[i]X[/i]'));
  expect(serializeMarkup(inserted)).toBe('[b]a[i]X[/i]b[/b]');
  expect(serializeMarkup(trimDoc(parseMarkup('  [b]ab [/b] ')))).toBe('[b]ab[/b]');
});
