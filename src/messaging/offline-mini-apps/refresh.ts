import { createAccountGuard } from '@/core/current-account';
import type { MiniAppCachedSession } from '@/model/types/bots';
import { readText } from '@/platform/files';
import { isOver } from '@/tools/is-over';
import {
  bytesOf,
  copyPath,
  deleteCopy,
  type MiniAppCachedResource,
  type MiniAppCacheMeta,
  newCopy,
  readCopy,
  saveCopy,
  writeBody,
} from './copy-files';
import { download, isFresh, MINI_APP_CACHE_LIMIT_BYTES, TooBigError } from './downloads';
import { attributeOf, keyOf, replaceCssLinks, replaceElements, sameOriginUrl } from './markup';

const TOO_BIG_RETRY_MS = 24 * 60 * 60 * 1000;
const LINKED = /^(stylesheet|icon|shortcut icon|apple-touch-icon)$/i;

/** Updates the page and everything it references. Returns false if the page must not be stored. */
export async function refreshCopy(
  botUserId: string,
  url: string,
  session: MiniAppCachedSession,
): Promise<boolean> {
  const address = new URL(url);
  address.hash = '';
  const page = address.href;
  const former = readCopy(botUserId);
  if (former && former.url !== page) await deleteCopy(botUserId);
  const copy = former?.url === page ? former : newCopy(botUserId, page);
  if (copy.tooBig && !isOver(copy.updatedAt, TOO_BIG_RETRY_MS)) return true;
  Object.assign(copy, { lastOpenedAt: Date.now(), session, tooBig: undefined });

  const renew = renewerFor(botUserId);
  try {
    const html = await renew(page, copy.html);
    if (html === 'no-store') {
      await deleteCopy(botUserId);
      return false;
    }
    if (html) {
      copy.html = { ...html, mime: 'text/html' };
      await renewResources(copy, copy.html, renew);
      copy.updatedAt = Date.now();
    }
    if (copy.html) await saveCopy(copy);
  } catch (error) {
    if (!(error instanceof TooBigError)) throw error;
    await deleteCopy(botUserId);
    await saveCopy({ ...newCopy(botUserId, page), tooBig: true });
  }
  return true;
}

async function renewResources(
  copy: MiniAppCacheMeta,
  html: MiniAppCachedResource,
  renew: ReturnType<typeof renewerFor>,
) {
  const { botUserId, resources } = copy;
  const addresses = pageLinks(await readBody(botUserId, html), copy.url);
  // Style sheets add URLs during the loop.
  for (const [key, { href }] of addresses) {
    const renewed = await renew(href, resources[key]);
    if (renewed === 'no-store') delete resources[key];
    else if (renewed) resources[key] = renewed;
    if (bytesOf(copy) > MINI_APP_CACHE_LIMIT_BYTES) {
      // Drops resources that only earlier versions of the page used.
      for (const other of Object.keys(resources)) if (!addresses.has(other)) delete resources[other];
      if (bytesOf(copy) > MINI_APP_CACHE_LIMIT_BYTES) throw new TooBigError();
    }
    const stored = resources[key];
    if (!stored?.mime.includes('css')) continue;
    replaceCssLinks(await readBody(botUserId, stored), (link, source) => {
      note(addresses, sameOriginUrl(link, href));
      return source;
    });
  }
}

const readBody = async (botUserId: string, { file }: MiniAppCachedResource) =>
  (await readText(copyPath(botUserId, file))) ?? '';

/**
 * Returns a function that fetches the newest body of a URL. It resolves with null if nothing was received; a
 * stored body is then still usable.
 */
function renewerFor(botUserId: string) {
  const guard = createAccountGuard();
  return async (url: string, known?: MiniAppCachedResource) => {
    if (known && isFresh(known)) return known;
    guard();
    const answer = await download(url, known);
    guard();
    if (answer === 'same') return known ? { ...known, checkedAt: Date.now() } : null;
    if (!answer) return null;
    const { bytes, mayStore, ...described } = answer;
    return mayStore ? { ...described, ...(await writeBody(botUserId, bytes)) } : 'no-store';
  };
}

function note(addresses: Map<string, URL>, address: URL | null) {
  if (address && !addresses.has(keyOf(address))) addresses.set(keyOf(address), address);
}

function pageLinks(text: string, page: string): Map<string, URL> {
  const addresses = new Map<string, URL>();
  replaceElements(text, (element) => {
    const { name, source } = element;
    const isNeeded = name !== 'link' || LINKED.test(attributeOf(element, 'rel'));
    if (isNeeded)
      note(addresses, sameOriginUrl(attributeOf(element, name === 'link' ? 'href' : 'src'), page));
    return source;
  });
  return addresses;
}
