import { bytesToBase64, bytesToText } from '@/crypto/encoding';
import {
  getAttribute,
  getResourceKey,
  hasAttribute,
  insertFirst,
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

/** MIME types that the scripts of a page fetch. Everything else is linked in its markup. */
const DATA_TYPE = /^(application\/(json|xml|octet-stream)|text\/(plain|csv|xml))/i;

const dataUrl = ({ mime, bytes }: StoredBody) =>
  `data:${mime || 'application/octet-stream'};base64,${bytesToBase64(bytes)}`;

/** Returns a single document with everything that the page needs, as far as it is stored. */
export function composeOfflinePage(
  page: string,
  pageUrl: string,
  stored: ReadonlyMap<string, StoredBody>,
): string {
  const findStored = (link: string, base = pageUrl) => {
    const url = sameOriginUrl(link, base);
    const body = url && stored.get(getResourceKey(url));
    return body ? { url: url.href, body } : null;
  };

  const styleElement = (url: string, { bytes }: StoredBody) => {
    const css = replaceCssLinks(bytesToText(bytes), (link, source) => {
      const linked = findStored(link, url);
      return linked ? `url("${dataUrl(linked.body)}")` : source;
    });
    return `<style>${css.replace(/<\/(style)/gi, '<\\/$1')}</style>`;
  };

  /**
   * Deferred scripts, which must run after the whole page. An inline script cannot be deferred, so they move
   * to the end.
   */
  const deferredScripts: string[] = [];
  const inline = (element: PageElement): string => {
    const { source, name, body } = element;
    if (name === '/body') return deferredScripts.splice(0).join('') + source;
    const linked = findStored(getAttribute(element, name === 'link' ? 'href' : 'src'));
    if (!linked) return source;
    if (name === 'img') return withAttribute(element, 'src', dataUrl(linked.body));
    if (name === 'link') {
      const rel = getAttribute(element, 'rel').toLowerCase();
      if (rel === 'stylesheet') return styleElement(linked.url, linked.body);
      return rel.includes('icon') ? withAttribute(element, 'href', dataUrl(linked.body)) : source;
    }
    // A `nomodule` script stays as it is, so that browsers with module support keep ignoring it.
    if (body.trim() || hasAttribute(element, 'nomodule')) return source;
    const isModule = getAttribute(element, 'type').toLowerCase() === 'module';
    const script = scriptElement(bytesToText(linked.body.bytes), isModule);
    const isDeferred = isModule || hasAttribute(element, 'defer') || hasAttribute(element, 'async');
    if (!isDeferred) return script;
    deferredScripts.push(script);
    return '';
  };

  const data = [...stored]
    .filter(([, { mime }]) => DATA_TYPE.test(mime))
    .map(([key, { mime, bytes }]) => [key, [mime, bytesToBase64(bytes)]]);
  const fetchScript = scriptElement(offlineFetchScript(Object.fromEntries(data)));
  return replaceElements(insertFirst(page, fetchScript), inline) + deferredScripts.join('');
}
