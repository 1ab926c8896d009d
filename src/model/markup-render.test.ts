import { expect, test } from 'vitest';
import { parseMarkup, serializeMarkup } from './markup';
import { applyCodeFences, segmentMarkup, splitCodeBlocks, splitQuoteBlocks } from './markup-render';

test('text is split into runs of the same style', () => {
  const doc = parseMarkup('[b]ab[i]cd[/i][/b][url=https://x]ef[/url][q]g[/q]');
  const runs = segmentMarkup(doc).map(({ text, styles, url }) => [text, [...styles].join(' '), url]);
  expect(runs).toEqual([
    ['ab', 'bold', undefined],
    ['cd', 'bold italic', undefined],
    ['ef', '', 'https://x'],
    ['g', '', undefined],
  ]);
  expect(segmentMarkup(doc, true).at(-1)).toMatchObject({ text: 'g', quote: true });
  expect(segmentMarkup(parseMarkup(''))).toEqual([]);
});

test('quotes are separate blocks, without the line feeds around them', () => {
  const blocks = splitQuoteBlocks(parseMarkup('intro\n[q]line1\n[b]line2[/b]\n[/q]\nafter'));
  expect(blocks.map(({ quote, doc }) => [quote, serializeMarkup(doc)])).toEqual([
    [false, 'intro'],
    [true, 'line1\n[b]line2[/b]'],
    [false, 'after'],
  ]);
});

test('fenced code becomes a block with its language', () => {
  const doc = applyCodeFences(parseMarkup('a\n```py\nprint(1)\n```\nb'));
  expect(doc).toEqual({ text: 'a\n\u2063py\nprint(1)\nb', spans: [{ type: 'mono', start: 2, end: 14 }] });
  expect(splitCodeBlocks(parseMarkup(serializeMarkup(doc)))).toEqual([
    { kind: 'text', doc: { text: 'a', spans: [] } },
    { kind: 'code', block: { language: 'py', code: 'print(1)' } },
    { kind: 'text', doc: { text: 'b', spans: [] } },
  ]);
});

test.each([
  ['x ```\ncode\n``` y', 'x [m]code[/m] y'],
  ['```\n \n```', '```\n \n```'],
  ['```\n[b]a[/b]\n```', '```\n[b]a[/b]\n```'],
  ['```\na\n``` [b]c[/b]', '[m]a[/m] [b]c[/b]'],
])('code fences in %j are sent as %j', (before, after) => {
  expect(serializeMarkup(applyCodeFences(parseMarkup(before)))).toBe(after);
});

test('only code on separate lines is a block', () => {
  const kinds = (markup: string) => splitCodeBlocks(parseMarkup(markup)).map(({ kind }) => kind);
  expect(kinds('[m]l1\nl2[/m]')).toEqual(['code']);
  expect(kinds('q[m]l1\nl2[/m]')).toEqual(['text']);
  expect(kinds('[m]word[/m]')).toEqual(['text']);
});
