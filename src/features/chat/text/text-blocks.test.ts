import { expect, test } from 'vitest';
import { TEXT_CHUNK_LENGTH } from '@/model/graphemes';
import { parseMarkup } from '@/model/markup';
import { splitTextBlocks } from './text-blocks';

const getTexts = (markup: string) =>
  splitTextBlocks(markup)
    .flat()
    .map(({ content }) => ('code' in content ? content.code : content.text));
const getSpans = (markup: string) =>
  splitTextBlocks(markup)
    .flat()
    .flatMap(({ content }) => ('code' in content ? [] : content.spans));
const createLongText = (piece: string) => piece.repeat(Math.ceil((TEXT_CHUNK_LENGTH * 3) / piece.length));

test.each([
  ['lines', createLongText('Строка за строкой\n')],
  ['words', createLongText('слово за словом ')],
  ['emoji without spaces', `a${createLongText('😀')}`],
  ['accents only', createLongText('\u0301')],
  ['bold words', '[b]да[/b] '.repeat(1000)],
  ['a quote', `[q]${createLongText('слово ')}[/q]`],
  ['links', '[url=https://a.ru]сюда и туда[/url], [url=https://b.ru]и обратно[/url]; '.repeat(500)],
])('%s are rendered in blocks, complete and in order', (_, markup) => {
  const blocks = getTexts(markup);
  const { text, spans } = parseMarkup(markup);
  const letters = (value: string) => value.replace(/\s/g, '');
  expect(blocks.length).toBeGreaterThan(1);
  expect(Math.max(...blocks.map((block) => block.length))).toBeLessThanOrEqual(TEXT_CHUNK_LENGTH);
  expect(letters(blocks.join(''))).toBe(letters(text));
  expect(blocks.every((block) => block.isWellFormed())).toBe(true);
  expect(getSpans(markup).filter(({ type }) => type !== 'quote')).toHaveLength(
    spans.filter(({ type }) => type !== 'quote').length,
  );
});

test.each([
  ['quotes', '[q]a[/q]b'],
  ['code', '[m]a\nb[/m]\n'],
  ['boxes', '☐ a\n'],
  ['hashtags', '#ab '],
  ['bold letters', '[b]a[/b] '],
])('a text of a thousand %s takes more frames than plain text of the same length', (_, piece) => {
  const text = piece.repeat(1000);
  expect(splitTextBlocks('a'.repeat(text.length))).toHaveLength(1);
  expect(splitTextBlocks(text).length).toBeGreaterThan(4);
});

test('after thousands of small pieces, a text continues without formatting', () => {
  const frames = splitTextBlocks('[q]a[/q]☐ #b [m]c[/m]\n'.repeat(10_000));
  expect(frames.length).toBeLessThan(20);
  const letters = frames.flat().map(({ content }) => ('code' in content ? content.code : content.text));
  expect(letters.join('').match(/[abc]/g)).toHaveLength(30_000);
});

test('checkboxes are numbered across quotes, code and long texts', () => {
  const markup = `☐ a\n[q]☐ b[/q]\n[m]☐ c\n☐ d[/m]\n${createLongText('слово\n')}☐ e`;
  const blocks = splitTextBlocks(markup).flat();
  expect(blocks.slice(0, 4).map(({ firstBox }) => firstBox)).toEqual([0, 1, 2, 4]);
  expect(blocks.at(-1)?.firstBox).toBe(4);
});
