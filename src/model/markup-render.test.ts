import { expect, test } from 'vitest';
import { parseMarkup, serializeMarkup } from './markup';
import {
  applyCodeFences,
  type HtmlNode,
  hasCodeBlock,
  htmlToDoc,
  segmentMarkup,
  splitCodeBlocks,
  splitQuoteBlocks,
} from './markup-render';

test('styled runs', () => {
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

test('quotes stand apart, without the line feeds around them', () => {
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
])('fences in "%s"', (before, after) => {
  expect(serializeMarkup(applyCodeFences(parseMarkup(before)))).toBe(after);
});

test('only code on lines of its own is a block', () => {
  expect(hasCodeBlock(parseMarkup('[m]l1\nl2[/m]'))).toBe(true);
  expect(hasCodeBlock(parseMarkup('q[m]l1\nl2[/m]'))).toBe(false);
  expect(hasCodeBlock(parseMarkup('[m]word[/m]'))).toBe(false);
});

const text = (nodeValue: string): HtmlNode => ({ nodeType: 3, nodeName: '#text', nodeValue, childNodes: [] });
const element = (
  nodeName: string,
  children: (HtmlNode | string)[],
  href: string | null = null,
): HtmlNode => ({
  nodeType: 1,
  nodeName,
  nodeValue: null,
  childNodes: children.map((child) => (typeof child === 'string' ? text(child) : child)),
  getAttribute: () => href,
});

test.each<[string, HtmlNode[], string]>([
  [
    'paragraphs',
    [element('P', ['one ']), '\n', element('p', ['two'])].map((n) => (typeof n === 'string' ? text(n) : n)),
    'one\ntwo',
  ],
  ['styles', [element('b', ['a']), text('  \n b')], '[b]a[/b] b'],
  ['a link', [element('A', ['site'], 'https://a')], '[url=https://a]site[/url]'],
  ['a link that shows its address', [element('A', ['https://a'], 'https://a')], 'https://a'],
  ['a dangerous link', [element('A', ['x'], 'javascript:alert(1)')], 'x'],
  ['an ordered list', [element('OL', [' ', element('LI', ['a']), element('LI', ['b'])])], '1. a\n2. b'],
  ['a list', [element('UL', [element('LI', ['a']), element('LI', ['b'])])], '• a\n• b'],
  ['preformatted text', [element('PRE', ['a\r\n  b'])], '[m]a\n  b[/m]'],
  ['a script', [element('SCRIPT', ['alert(1)']), text('x')], 'x'],
])('pasted HTML: %s', (_, children, markup) => {
  expect(serializeMarkup(htmlToDoc(element('BODY', children)))).toBe(markup);
});
