/**
 * Finds what a page references. It uses patterns instead of a parser, and none of them searches beyond the
 * next tag: a page of several megabytes must not block the app.
 */
import { parseUrl } from '@/tools/parse-url';

export interface PageElement {
  /** As written in the page; for a script, with its body. */
  source: string;
  /** In lower case. */
  name: string;
  attributes: string;
  body: string;
}

const OPENING = /<(?:(!--)|(\/body|script|style|link|img)\b([^<>]*)>)/gi;
/** Where elements end whose content is not markup. */
const CLOSING: Record<string, RegExp> = {
  '!--': /-->/g,
  script: /<\/script\s*>/gi,
  style: /<\/style\s*>/gi,
};

/** Replaces the scripts, styles, links and images of a page, and the end tag of its body. */
export function replaceElements(page: string, replace: (element: PageElement) => string): string {
  let result = '';
  let position = 0;
  for (;;) {
    OPENING.lastIndex = position;
    const opening = OPENING.exec(page);
    if (!opening) return result + page.slice(position);
    const bodyStart = OPENING.lastIndex;
    const [, comment, tag, attributes = ''] = opening;
    const name = (comment ?? tag)!.toLowerCase();
    const closingPattern = CLOSING[name];
    if (closingPattern) closingPattern.lastIndex = bodyStart;
    const closing = closingPattern?.exec(page);
    if (closingPattern && !closing) return result + page.slice(position);

    const elementEnd = closingPattern?.lastIndex ?? bodyStart;
    result += page.slice(position, opening.index);
    result += replace({
      source: page.slice(opening.index, elementEnd),
      name,
      attributes,
      body: page.slice(bodyStart, closing?.index ?? bodyStart),
    });
    position = elementEnd;
  }
}

const valuePattern = (name: string) => new RegExp(`((?:^|\\s)${name}\\s*=\\s*)(?:"([^"]*)"|'([^']*)')`, 'i');

/** Reads quoted values only. */
export function getAttribute({ attributes }: PageElement, name: string): string {
  const [, , doubleQuoted, singleQuoted] = valuePattern(name).exec(attributes) ?? [];
  return (doubleQuoted ?? singleQuoted ?? '').trim().replace(/&amp;/gi, '&');
}

/** Returns true even for an attribute without a value, such as "defer". */
export const hasAttribute = ({ attributes }: PageElement, name: string): boolean =>
  new RegExp(`(?:^|\\s)${name}(?=[\\s=/]|$)`, 'i').test(attributes.replace(/"[^"]*"|'[^']*'/g, '""'));

/** The value must not contain quotes. */
export const withAttribute = ({ source }: PageElement, name: string, value: string): string =>
  source.replace(valuePattern(name), (_all, before) => `${before}"${value}"`);

/** Replaces the URLs in a style sheet: images, fonts and other style sheets. */
export const replaceCssLinks = (css: string, replace: (link: string, source: string) => string): string =>
  css.replace(
    /url\(\s*(?:"([^"]*)"|'([^']*)'|([^"'()\s]+))\s*\)/gi,
    (source, doubleQuoted, singleQuoted, unquoted) =>
      replace(doubleQuoted ?? singleQuoted ?? unquoted, source),
  );

/** Returns the URL of a link if it has the page's own origin; an offline copy contains no others. */
export function sameOriginUrl(link: string, base: string): URL | null {
  const url = !link || /^(data:|#)/i.test(link) ? null : parseUrl(link, base);
  if (!url || !/^https?:$/.test(url.protocol)) return null;
  return url.origin === new URL(base).origin ? url : null;
}

/** Returns the key under which the offline copy stores the content of a URL. */
export const getResourceKey = ({ pathname, search }: URL): string => pathname + search;

/** Returns a script element, with its text escaped so that it cannot end the element early. */
export function scriptElement(text: string, isModule = false): string {
  const safe = text.replace(/<\/(script)/gi, '<\\/$1').replace(/<!--/g, '<\\!--');
  return `<script${isModule ? ' type="module"' : ''}>${safe}</script>`;
}

/** Inserts an element before anything that the page itself runs. */
export function insertFirst(page: string, element: string): string {
  // The "doctype" has to stay first: without it browsers render the page in quirks mode.
  const precedingTag = /<head(?:\s[^<>]*)?>/i.exec(page) ?? /^\s*<!doctype[^>]*>/i.exec(page);
  const position = precedingTag ? precedingTag.index + precedingTag[0].length : 0;
  return page.slice(0, position) + element + page.slice(position);
}
