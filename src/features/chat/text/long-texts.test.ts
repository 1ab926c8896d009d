import { expect, test } from 'vitest';
import { extractLinks } from '@/features/shared-media/classify';
import { parseMarkup, serializeMarkup } from '@/model/markup';
import { applyCodeFences } from '@/model/markup-render';
import { mentionedNames } from '@/model/mentions';
import { locateQuote, splitQuoteRange } from '@/model/quote-range';
import { linkifyPastedText } from '@/model/rich-text-editing';
import { checklistBoxes, continueList, toggleList } from '@/model/rich-text-lists';
import { measureCpuTime } from '../../../../tests/helpers/cpu-time';
import { docToHtml } from '../composer/doc-to-html';
import { highlightCode } from './highlight-code';
import { splitTextBlocks } from './text-blocks';
import { splitTextTokens } from './text-tokens';

const LENGTH = 100_000;
const repeat = (piece: string) => piece.repeat(Math.ceil(LENGTH / piece.length));

/** Hostile texts: from each opening mark, a careless parser searches the whole rest for the closing one. */
const TEXTS: [name: string, text: string][] = [
  ...['a', '.', '@', ' ', '1 ', '(', '\n', '- a\n', '☐ a\n', '"', '`', '*a', '\\', '\\[', 'a@a.', '#', '😀'],
  ...['[', '[a](', '<!--', '```\n', '```\na\n```\n', ' (https://a)', '\u2063\u200B'],
  ...[
    '[url=',
    '[url= ',
    '[url=https://a]x[/url]',
    '[b]x[/b][i]',
    '[m]a\nb[/m]\n',
    '[q]a[/q]\n[m]b[/m] [b]c[/b]\n',
  ],
].map((piece) => [piece, repeat(piece)]);
TEXTS.push(
  ['"@", dots and a letter', `@${repeat('.')}a`],
  ['an address, dots and a letter', `https://a${repeat('.')}a`],
  ['bold in bold', `${repeat('[b]')}x${repeat('[/b]')}`],
  ['a link in links', `${repeat('[url=https://a]')}x${repeat('[/url]')}`],
  ['links that end in one bracket', `${repeat('[url=')}]`],
  ['links that end after a space', `${repeat('[url=https://a')} b]`],
  ['links with a tag in the address', `${repeat('[url=https://a[/b')}]`],
);

const PARSERS: Record<string, (text: string) => unknown> = {
  mentionedNames,
  splitTextTokens,
  extractLinks,
  checklistBoxes,
  linkifyPastedText,
  splitQuoteRange,
  locateQuote: (text) => locateQuote(text, `${text.slice(9).replace(/\s/g, '  ')}?`),
  serializeMarkup: (text) =>
    serializeMarkup({ text, spans: [{ type: 'bold', start: text.length - 1, end: text.length }] }),
  parseMarkup: (text) => serializeMarkup(parseMarkup(text)),
  docToHtml: (text) => docToHtml(parseMarkup(text)),
  splitTextBlocks,
  applyCodeFences: (text) => applyCodeFences(parseMarkup(text)),
  toggleList: (text) => toggleList(parseMarkup(text), 0, text.length, 'numbered'),
  continueList: (text) => continueList(text, `${text}\n`),
  ts: (text) => highlightCode(text, 'ts'),
  json: (text) => highlightCode(text, 'json'),
  markdown: (text) => highlightCode(text, 'md'),
  html: (text) => highlightCode(text, 'html'),
};

test.each(Object.entries(PARSERS))('%s handles each hostile text within two seconds', (_, parse) => {
  for (const [name, text] of TEXTS) {
    const time = measureCpuTime(() => parse(text));
    expect(time, name).toBeLessThan(2000);
  }
});
