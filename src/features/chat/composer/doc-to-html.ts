import type { MarkupDoc } from '@/model/markup';
import { segmentMarkup } from '@/model/markup-render';

const TAGS = { bold: 'B', italic: 'I', underline: 'U', strike: 'S', mono: 'CODE' } as const;

const escapeHtml = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;');

/** What other programs, and we ourselves, read from the clipboard. */
export function docToHtml(doc: MarkupDoc): string {
  return segmentMarkup(doc, true)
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

/** A part of a document. The quotes that it touches come along. */
export function sliceWithQuotes({ text, spans }: MarkupDoc, start: number, end: number): MarkupDoc {
  return {
    text: text.slice(start, end),
    spans: spans
      .filter((span) => span.end > start && span.start < end)
      .map((span) => ({
        ...span,
        start: Math.max(0, span.start - start),
        end: Math.min(end, span.end) - start,
      })),
  };
}
