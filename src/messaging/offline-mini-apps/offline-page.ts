import { bytesToBase64, bytesToText } from '@/crypto/encoding';
import {
  attributeOf,
  hasAttribute,
  insertFirst,
  keyOf,
  type PageElement,
  replaceCssLinks,
  replaceElements,
  sameOriginUrl,
  scriptElement,
  withAttribute,
} from './markup';
import { offlineFetchScript } from './page-scripts';

export interface StoredBody {
  mime: string;
  bytes: Uint8Array;
}

/** What a page fetches instead of linking to it. */
const DATA_TYPE = /^(application\/(json|xml|octet-stream)|text\/(plain|csv|xml))/i;

const dataAddress = ({ mime, bytes }: StoredBody) =>
  `data:${mime || 'application/octet-stream'};base64,${bytesToBase64(bytes)}`;

/** Returns a single document with everything that the page needs, as far as it is stored. */
export function composeOfflinePage(
  page: string,
  address: string,
  stored: ReadonlyMap<string, StoredBody>,
): string {
  const find = (link: string, base = address) => {
    const url = sameOriginUrl(link, base);
    const body = url && stored.get(keyOf(url));
    return body ? { url: url.href, body } : null;
  };

  const styleElement = (url: string, { bytes }: StoredBody) => {
    const css = replaceCssLinks(bytesToText(bytes), (link, source) => {
      const found = find(link, url);
      return found ? `url("${dataAddress(found.body)}")` : source;
    });
    return `<style>${css.replace(/<\/(style)/gi, '<\\/$1')}</style>`;
  };

  /**
   * Deferred scripts, which must run after the whole page. An inline script cannot be deferred, so they move
   * to the end.
   */
  const late: string[] = [];
  const inline = (element: PageElement): string => {
    const { source, name, body } = element;
    if (name === '/body') return late.splice(0).join('') + source;
    const found = find(attributeOf(element, name === 'link' ? 'href' : 'src'));
    if (!found) return source;
    if (name === 'img') return withAttribute(element, 'src', dataAddress(found.body));
    if (name === 'link') {
      const rel = attributeOf(element, 'rel').toLowerCase();
      if (rel === 'stylesheet') return styleElement(found.url, found.body);
      return rel.includes('icon') ? withAttribute(element, 'href', dataAddress(found.body)) : source;
    }
    // A `nomodule` script stays as it is, so that browsers with module support keep ignoring it.
    if (body.trim() || hasAttribute(element, 'nomodule')) return source;
    const isModule = attributeOf(element, 'type').toLowerCase() === 'module';
    const script = scriptElement(bytesToText(found.body.bytes), isModule);
    if (!isModule && !hasAttribute(element, 'defer') && !hasAttribute(element, 'async')) return script;
    late.push(script);
    return '';
  };

  const data = [...stored]
    .filter(([, { mime }]) => DATA_TYPE.test(mime))
    .map(([key, { mime, bytes }]) => [key, [mime, bytesToBase64(bytes)]]);
  const answers = scriptElement(offlineFetchScript(Object.fromEntries(data)));
  return replaceElements(insertFirst(page, answers), inline) + late.join('');
}
