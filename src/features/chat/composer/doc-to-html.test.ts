import { expect, test } from 'vitest';
import { parseMarkup } from '@/model/markup';
import { docToHtml } from './doc-to-html';

test('a quote with formatted words is copied as one quote', () => {
  expect(docToHtml(parseMarkup('[q]a [b]b[/b] c[/q]d[q]e[/q]'))).toBe(
    '<BLOCKQUOTE>a <B>b</B> c</BLOCKQUOTE>d<BLOCKQUOTE>e</BLOCKQUOTE>',
  );
});
