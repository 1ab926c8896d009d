import { expect, test } from 'vitest';
import {
  isAllowedLinkUrl,
  type MarkupDoc,
  type MarkupSpan,
  type MarkupSpanType,
  matchTagAt,
  normalizeSpans,
  parseMarkup,
  serializeMarkup,
  stripMarkup,
} from './markup';

const span = (type: MarkupSpanType, start: number, end: number, url?: string): MarkupSpan => ({
  type,
  start,
  end,
  ...(url && { url }),
});

/** [markup, text, spans]; the document is serialized to the same markup. */
const BOTH_WAYS: [string, string, MarkupSpan[]][] = [
  ['[b]bold[/b] and [i]it[/i]', 'bold and it', [span('bold', 0, 4), span('italic', 9, 11)]],
  ['[b]open only', '[b]open only', []],
  ['close only[/b]', 'close only[/b]', []],
  ['\\[b]x\\[/b]', '[b]x[/b]', []],
  ['a\\b [x]', 'a\\b [x]', []],
  ['[url=ftp://e]site[/url]', '[url=ftp://e]site[/url]', []],
  ['[url]x[/url]', '[url]x[/url]', []],
  ['[B]x[/B]', '[B]x[/B]', []],
  ['[b=1]x[/b]', '[b=1]x[/b]', []],
  ['[b]ab[/b]', 'ab', [span('bold', 0, 2)]],
  ['[b]a\\\\[/b]', 'a\\', [span('bold', 0, 2)]],
  ['[b]\\[b][/b]', '[b]', [span('bold', 0, 3)]],
  ['[url=https://x.y/a%5B1%5Db]l[/url]', 'l', [span('link', 0, 1, 'https://x.y/a%5B1%5Db')]],
  [
    '[url=https://x][b][i]abc[/i][/b][/url]',
    'abc',
    [span('link', 0, 3, 'https://x'), span('bold', 0, 3), span('italic', 0, 3)],
  ],
  ['[b]abc[i]de[/i][/b][i]fghij[/i]', 'abcdefghij', [span('bold', 0, 5), span('italic', 3, 10)]],
];

test.each(BOTH_WAYS)('%s is parsed and serialized', (markup, text, spans) => {
  expect(parseMarkup(markup)).toEqual({ text, spans });
  expect(serializeMarkup({ text, spans })).toBe(markup);
});

test.each<[string, string, MarkupSpan[]]>([
  ['\\[b]x[/b]', '[b]x[/b]', []],
  ['\\\\[b]x[/b]', '\\x', [span('bold', 1, 2)]],
  ['\\\\\\[b]x[/b]', '\\[b]x[/b]', []],
  ['[url=https://a]x[url=https://b]y[/url]z[/url]', 'xyz', [span('link', 0, 3, 'https://a')]],
  ['[b]a[/b][b]b[/b]', 'ab', [span('bold', 0, 2)]],
  ['[b]a[i]b[/b]c[/i]', 'abc', [span('bold', 0, 2), span('italic', 1, 3)]],
  ['[b][/b]x', 'x', []],
  ['[url= KESTRUP://a ]x[/url]', 'x', [span('link', 0, 1, 'KESTRUP://a')]],
  ['[url=https://a b]x[/url]', '[url=https://a b]x[/url]', []],
])('%s is parsed as the text "%s"', (markup, text, spans) => {
  expect(parseMarkup(markup)).toEqual({ text, spans });
});

test('a link address is serialized without brackets and white space', () => {
  const doc = { text: 'l', spans: [span('link', 0, 1, ' https://x.y/a[1] b ')] };
  expect(serializeMarkup(doc)).toBe('[url=https://x.y/a%5B1%5Db]l[/url]');
});

test('markup is stripped to its plain text', () => {
  expect(stripMarkup('[q]quote[/q]\nrest')).toBe('quote\nrest');
  expect(stripMarkup('a\\b')).toBe('a\\b');
  expect(stripMarkup(null)).toBeNull();
});

test('a single tag is found only at its exact position', () => {
  expect(matchTagAt('a[url= https://b ]', 1)).toEqual({
    closing: false,
    type: 'link',
    url: 'https://b',
    length: 17,
  });
  expect(matchTagAt('a[/q]', 1)).toEqual({ closing: true, type: 'quote', length: 4 });
  expect(matchTagAt('a[/q]', 0)).toBeNull();
});

test.each([
  ['https://a', true],
  [' HTTP://a ', true],
  ['kestrup://x', true],
  ['https://', false],
  ['https://a b', false],
  ['javascript:alert(1)', false],
])('a link to %s is allowed: %s', (url, allowed) => {
  expect(isAllowedLinkUrl(url)).toBe(allowed);
});

test('spans are clipped, merged and cut', () => {
  const unknown = { type: 'blink' as MarkupSpanType, start: 0, end: 3 };
  expect(
    normalizeSpans(
      [span('bold', 3, 5), unknown, span('bold', -1, 3), span('italic', 4, 4), span('mono', 4, 99)],
      6,
    ),
  ).toEqual([span('bold', 0, 5), span('mono', 4, 6)]);
  expect(
    normalizeSpans(
      [span('link', 0, 9, 'https://a'), span('link', 3, 5, 'https://b'), span('link', 4, 6, 'https://c')],
      9,
    ),
  ).toEqual([
    span('link', 0, 3, 'https://a'),
    span('link', 3, 4, 'https://b'),
    span('link', 4, 6, 'https://c'),
    span('link', 6, 9, 'https://a'),
  ]);
});

test.each<[string, MarkupDoc]>([
  ['that the next tag would complete', { text: '[url=https://a b', spans: [span('bold', 14, 16)] }],
  ['that contains another tag', { text: '[url=https://a[b]x', spans: [span('bold', 17, 18)] }],
  ['that escaping would complete', { text: '[url=https://a[url= https://b', spans: [span('bold', 0, 29)] }],
])('text with a link tag %s survives being serialized and parsed', (_, doc) => {
  expect(parseMarkup(serializeMarkup(doc))).toEqual(doc);
});

/** Returns a generator of reproducible random numbers. */
function createRandom(seed: number) {
  let state = seed;
  return (limit: number) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff;
    return Math.floor((state / 0x80000000) * limit);
  };
}

test('random documents survive being serialized and parsed', () => {
  const fragments = [
    'a',
    ' ',
    '\n',
    '\\',
    '[',
    ']',
    '[b]',
    '[/b]',
    '[url=',
    '[url= ',
    'https://a',
    '[/url]',
    '[i]',
    '\\[',
  ];
  const types: MarkupSpanType[] = ['quote', 'link', 'bold', 'italic', 'underline', 'strike', 'mono'];
  const random = createRandom(7);
  for (let round = 0; round < 20_000; round += 1) {
    const text = Array.from({ length: random(9) }, () => fragments[random(fragments.length)]).join('');
    const spans = Array.from({ length: random(5) }, () => {
      const type = types[random(types.length)]!;
      const start = random(text.length + 1);
      return span(type, start, start + random(8), type === 'link' ? `https://${random(3)}\\` : undefined);
    });
    const doc = { text, spans: normalizeSpans(spans, text.length) };
    const markup = serializeMarkup({ text, spans });
    expect(parseMarkup(markup), JSON.stringify({ doc, markup })).toEqual(doc);
  }
});
