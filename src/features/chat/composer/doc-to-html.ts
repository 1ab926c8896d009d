import type { MarkupDoc } from '@/model/markup';
import { segmentMarkup } from '@/model/markup-render';

const TAGS = { bold: 'B', italic: 'I', underline: 'U', strike: 'S', mono: 'CODE' } as const;

const escapeHtml = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;');

/** Converts a document to the HTML that other programs paste. */
export function docToHtml(doc: MarkupDoc): string {
  const segments = segmentMarkup(doc, /* withQuotes */ true);
  return segments
    .map(({ text, styles, url, quote }, index) => {
      let html = escapeHtml(text).replaceAll('\n', '<BR>');
      for (const [style, tag] of Object.entries(TAGS)) {
        if (styles.has(style as keyof typeof TAGS)) html = `<${tag}>${html}</${tag}>`;
      }
      if (url) html = `<A href="${escapeHtml(url)}">${html}</A>`;
      // Quotes that touch are one quote.
      if (quote && !segments[index - 1]?.quote) html = `<BLOCKQUOTE>${html}`;
      if (quote && !segments[index + 1]?.quote) html += '</BLOCKQUOTE>';
      return html;
    })
    .join('');
}
