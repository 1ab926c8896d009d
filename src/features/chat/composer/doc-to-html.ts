import type { MarkupDoc } from '@/model/markup';
import { segmentMarkup } from '@/model/markup-render';

const TAGS = { bold: 'B', italic: 'I', underline: 'U', strike: 'S', mono: 'CODE' } as const;

const escapeHtml = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;');

/** Converts a document to the HTML that other programs paste. */
export function docToHtml(doc: MarkupDoc): string {
  return segmentMarkup(doc, /* withQuotes */ true)
    .map(({ text, styles, url, quote }) => {
      let html = escapeHtml(text).replaceAll('\n', '<BR>');
      for (const [style, tag] of Object.entries(TAGS)) {
        if (styles.has(style as keyof typeof TAGS)) html = `<${tag}>${html}</${tag}>`;
      }
      if (url) html = `<A href="${escapeHtml(url)}">${html}</A>`;
      return quote ? `<BLOCKQUOTE>${html}</BLOCKQUOTE>` : html;
    })
    .join('');
}
