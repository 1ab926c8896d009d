import { parseUrl } from '@/tools/parse-url';

/**
 * What a page names in its text. Patterns, no parser: a page of megabytes must not hold up the app, so none of them
 * looks for its end beyond the next tag.
 */

export interface PageElement {
  /** As it stands in the page; of a script with its body. */
  source: string;
  /** In small letters. */
  name: string;
  attributes: string;
  body: string;
}

const OPENING = /<(?:(!--)|(\/body|script|style|link|img)\b([^<>]*)>)/gi;
/** What is within is no markup. */
const CLOSING: Record<string, RegExp> = {
  '!--': /-->/g,
  script: /<\/script\s*>/gi,
  style: /<\/style\s*>/gi,
};

/** The page with another text for its scripts, styles, links and pictures, and for where its body ends. */
export function replaceElements(page: string, replace: (element: PageElement) => string): string {
  let result = '';
  let done = 0;
  for (;;) {
    OPENING.lastIndex = done;
    const opening = OPENING.exec(page);
    if (!opening) return result + page.slice(done);
    const bodyStart = OPENING.lastIndex;
    const [, comment, tag, attributes = ''] = opening;
    const name = (comment ?? tag)!.toLowerCase();
    const closing = CLOSING[name];
    if (closing) closing.lastIndex = bodyStart;
    const end = closing?.exec(page);
    if (closing && !end) return result + page.slice(done);

    const after = closing?.lastIndex ?? bodyStart;
    result += page.slice(done, opening.index);
    result += replace({
      source: page.slice(opening.index, after),
      name,
      attributes,
      body: page.slice(bodyStart, end?.index ?? bodyStart),
    });
    done = after;
  }
}

const valuePattern = (name: string) => new RegExp(`((?:^|\\s)${name}\\s*=\\s*)(?:"([^"]*)"|'([^']*)')`, 'i');

/** Only in quotes. */
export function attributeOf({ attributes }: PageElement, name: string): string {
  const [, , inDouble, inSingle] = valuePattern(name).exec(attributes) ?? [];
  return (inDouble ?? inSingle ?? '').trim().replace(/&amp;/gi, '&');
}

/** Also one without value, like "defer". */
export const hasAttribute = ({ attributes }: PageElement, name: string): boolean =>
  new RegExp(`(?:^|\\s)${name}(?=[\\s=/]|$)`, 'i').test(attributes.replace(/"[^"]*"|'[^']*'/g, '""'));

/** The value holds no quotes. */
export const withAttribute = ({ source }: PageElement, name: string, value: string): string =>
  source.replace(valuePattern(name), (_all, before) => `${before}"${value}"`);

/** Style sheets name pictures, fonts and each other. */
export const replaceCssLinks = (css: string, replace: (link: string, source: string) => string): string =>
  css.replace(/url\(\s*(?:"([^"]*)"|'([^']*)'|([^"'()\s]+))\s*\)/gi, (source, inDouble, inSingle, bare) =>
    replace(inDouble ?? inSingle ?? bare, source),
  );

/** The address behind a link, if it is on the page's own origin; a copy has no others. */
export function ownAddress(link: string, base: string): URL | null {
  const address = !link || /^(data:|#)/i.test(link) ? null : parseUrl(link, base);
  if (!address || !/^https?:$/.test(address.protocol)) return null;
  return address.origin === new URL(base).origin ? address : null;
}

/** Under which a body is stored. */
export const keyOf = ({ pathname, search }: URL): string => pathname + search;

/** Its text must not end the element early. */
export function scriptElement(text: string, isModule = false): string {
  const safe = text.replace(/<\/(script)/gi, '<\\/$1').replace(/<!--/g, '<\\!--');
  return `<script${isModule ? ' type="module"' : ''}>${safe}</script>`;
}

/** Before everything that the page does itself. */
export function insertFirst(page: string, element: string): string {
  // Without its "doctype" at the very beginning a page is drawn by the rules of the last century.
  const before = /<head(?:\s[^<>]*)?>/i.exec(page) ?? /^\s*<!doctype[^>]*>/i.exec(page);
  const place = before ? before.index + before[0].length : 0;
  return page.slice(0, place) + element + page.slice(place);
}
