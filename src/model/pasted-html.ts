import { isSingleEmoji } from './graphemes';
import {
  isAllowedLinkUrl,
  type MarkupDoc,
  type MarkupSpan,
  type MarkupSpanType,
  normalizeSpans,
} from './markup';
import { trimEndLineFeeds } from './markup-render';
import { trimDoc } from './rich-text-editing';

/** The part of a DOM node that is used here. */
export interface HtmlNode {
  /** 1 for elements, 3 for text nodes. */
  nodeType: number;
  nodeName: string;
  nodeValue: string | null;
  childNodes: ArrayLike<HtmlNode>;
  getAttribute?(name: string): string | null;
}

const ELEMENT = 1;
const TEXT = 3;

const BLOCK_ELEMENTS = new Set('P DIV LI H1 H2 H3 H4 H5 H6 TR BLOCKQUOTE PRE UL OL TABLE'.split(' '));
const STYLE_ELEMENTS = new Map<string, MarkupSpanType>([
  ['B', 'bold'],
  ['STRONG', 'bold'],
  ['I', 'italic'],
  ['EM', 'italic'],
  ['U', 'underline'],
  ['INS', 'underline'],
  ['S', 'strike'],
  ['DEL', 'strike'],
  ['STRIKE', 'strike'],
  ['CODE', 'mono'],
  ['PRE', 'mono'],
  ['BLOCKQUOTE', 'quote'],
]);

/** These override the element name: some editors wrap everything they copy in a <b> of normal weight. */
const STYLE_PROPERTIES: [type: MarkupSpanType, property: RegExp, value: RegExp][] = [
  ['bold', /(?:^|;)\s*font-weight\s*:([^;]*)/i, /bold|[6-9]00/i],
  ['italic', /(?:^|;)\s*font-style\s*:([^;]*)/i, /italic|oblique/i],
  ['strike', /(?:^|;)\s*text-decoration(?:-line)?\s*:([^;]*)/i, /line-through/i],
];

function getStyles(element: HtmlNode, name: string): Iterable<MarkupSpanType> {
  const elementStyle = STYLE_ELEMENTS.get(name);
  const types = new Set(elementStyle && [elementStyle]);
  const style = element.getAttribute?.('style') ?? '';
  for (const [type, property, value] of STYLE_PROPERTIES) {
    const propertyValue = property.exec(style)?.[1];
    if (propertyValue === undefined) continue;
    if (value.test(propertyValue)) types.add(type);
    else types.delete(type);
  }
  return types;
}

/** Browsers add this to content copied from a page that preserves white space, such as a chat. */
const PRESERVES_WHITE_SPACE = /(?:^|;)\s*white-space(?:-collapse)?\s*:\s*(?:pre|break-spaces)/i;

/** Converts what other programs put on the clipboard. `plain` is the same content as plain text. */
export function htmlToDoc(root: HtmlNode, plain = ''): MarkupDoc {
  const doc = readHtml(root, /* preservesWhiteSpace */ false);
  if (!plain.includes('\n') || doc.text.trim() === plain.trim()) return doc;
  // Firefox does not say that a page preserves white space, but the plain text shows it.
  const preserved = trimDoc(readHtml(root, /* preservesWhiteSpace */ true));
  return preserved.text === plain.trim() ? preserved : doc;
}

function readHtml(root: HtmlNode, preservesWhiteSpace: boolean): MarkupDoc {
  const parts: string[] = [];
  let length = 0;
  const spans: MarkupSpan[] = [];
  /** Start of the current table cell or list item, whose first paragraph does not start a new line. */
  let cellStart = 0;

  const write = (text: string) => {
    if (!text) return;
    parts.push(text);
    length += text.length;
  };
  const lastCharacter = () => parts.at(-1)?.at(-1);
  const endLine = () => {
    if (length > cellStart && lastCharacter() !== '\n') write('\n');
  };
  const replaceLastPart = (change: (last: string) => string) => {
    const last = parts.pop()!;
    length -= last.length;
    write(change(last));
  };
  /** The cells of a row are on one line, separated by tabs, as in plain text. */
  const startCell = (isFirst: boolean) => {
    if (!isFirst) {
      while (length > cellStart && /\s/.test(lastCharacter()!)) replaceLastPart((last) => last.trimEnd());
      write('\t');
    }
    cellStart = length;
  };

  const writeText = (text: string, isPreformatted: boolean) => {
    if (isPreformatted) return write(text.replace(/\r\n?/g, '\n'));
    const collapsed = text.replace(/\s+/g, ' ');
    const last = lastCharacter();
    const skipsSpace = collapsed.startsWith(' ') && (last === undefined || /\s/.test(last));
    write(skipsSpace ? collapsed.slice(1) : collapsed);
  };

  const writeChildren = (node: HtmlNode, isPreformatted: boolean) => {
    const isNumbered = node.nodeName.toUpperCase() === 'OL';
    let itemCount = 0;
    let cellCount = 0;
    for (const child of Array.from(node.childNodes)) {
      const name = child.nodeName.toUpperCase();
      if (name === 'LI') itemCount += 1;
      if (name === 'TD' || name === 'TH') {
        startCell(cellCount === 0);
        cellCount += 1;
      }
      if (child.nodeType === TEXT) writeText(child.nodeValue ?? '', isPreformatted);
      else if (child.nodeType === ELEMENT)
        writeElement(child, name, isPreformatted, isNumbered ? `${itemCount}. ` : '• ');
    }
  };

  const writeElement = (element: HtmlNode, name: string, isPreformatted: boolean, itemMarker: string) => {
    if (name === 'BR') return write('\n');
    if (name === 'STYLE' || name === 'SCRIPT') return;
    if (name === 'IMG') {
      const emoji = element.getAttribute?.('alt') ?? '';
      return isSingleEmoji(emoji) ? write(emoji) : undefined;
    }
    const isBlock = BLOCK_ELEMENTS.has(name);
    if (isBlock) endLine();
    const outerCellStart = cellStart;
    const start = length;
    const firstPartIndex = parts.length;
    if (name === 'LI') {
      write(itemMarker);
      cellStart = length;
    }
    const isPreserved = name === 'PRE' || PRESERVES_WHITE_SPACE.test(element.getAttribute?.('style') ?? '');
    writeChildren(element, isPreformatted || isPreserved);
    if (name === 'TR' || name === 'LI') cellStart = outerCellStart;
    if (length > start) {
      for (const type of getStyles(element, name)) spans.push({ type, start, end: length });
      const url = name === 'A' ? element.getAttribute?.('href') : null;
      // A link that shows its own address needs no tag: addresses become links anyway.
      if (url && isAllowedLinkUrl(url) && parts.slice(firstPartIndex).join('').trim() !== url.trim()) {
        spans.push({ type: 'link', start, end: length, url });
      }
    }
    if (!isBlock) return;
    if (lastCharacter() === ' ') replaceLastPart((last) => last.slice(0, -1));
    endLine();
  };

  writeChildren(root, preservesWhiteSpace);
  const output = parts.join('');
  const text = output.slice(0, trimEndLineFeeds(output, 0, output.length));
  // The line feed after code does not belong to it.
  const styles = spans.map((span) => ({ ...span, end: trimEndLineFeeds(text, span.start, span.end) }));
  return { text, spans: normalizeSpans(styles, text.length) };
}
