import { createAccountGuard } from '@/core/current-account';
import type { MiniAppCachedSession } from '@/model/types/bots';
import { readText } from '@/platform/files';
import { isOver } from '@/tools/is-over';
import {
  copyPath,
  createCopy,
  deleteCopy,
  getTotalBytes,
  type MiniAppCachedResource,
  type MiniAppCacheMeta,
  readCopy,
  saveCopy,
  writeBody,
} from './copy-files';
import { download, isFresh, MINI_APP_CACHE_LIMIT_BYTES, TooBigError } from './downloads';
import { getAttribute, getResourceKey, replaceCssLinks, replaceElements, sameOriginUrl } from './markup';

const TOO_BIG_RETRY_MS = 24 * 60 * 60 * 1000;
const USED_LINK_TYPES = /^(stylesheet|icon|shortcut icon|apple-touch-icon)$/i;

/** Updates the page and everything it references. Returns false if the page must not be stored. */
export async function refreshCopy(
  botUserId: string,
  url: string,
  session: MiniAppCachedSession,
): Promise<boolean> {
  const pageUrl = withoutFragment(url);
  const previous = readCopy(botUserId);
  if (previous && previous.url !== pageUrl) await deleteCopy(botUserId);
  const copy = previous?.url === pageUrl ? previous : createCopy(botUserId, pageUrl);
  if (copy.tooBig && !isOver(copy.updatedAt, TOO_BIG_RETRY_MS)) return true;
  Object.assign(copy, { lastOpenedAt: Date.now(), session, tooBig: undefined });

  const fetchResource = createResourceFetcher(botUserId);
  try {
    const html = await fetchResource(pageUrl, copy.html);
    if (html === 'no-store') {
      await deleteCopy(botUserId);
      return false;
    }
    if (html) {
      copy.html = { ...html, mime: 'text/html' };
      await refreshResources(copy, copy.html, fetchResource);
      copy.updatedAt = Date.now();
    }
    if (copy.html) await saveCopy(copy);
  } catch (error) {
    if (!(error instanceof TooBigError)) throw error;
    await deleteCopy(botUserId);
    await saveCopy({ ...createCopy(botUserId, pageUrl), tooBig: true });
  }
  return true;
}

function withoutFragment(url: string): string {
  const parsed = new URL(url);
  parsed.hash = '';
  return parsed.href;
}

async function refreshResources(
  copy: MiniAppCacheMeta,
  html: MiniAppCachedResource,
  fetchResource: ReturnType<typeof createResourceFetcher>,
) {
  const { botUserId, resources } = copy;
  const urls = findResourceUrls(await readBody(botUserId, html), copy.url);
  // Each style sheet adds the URLs it references during the loop.
  for (const [key, { href }] of urls) {
    const fetched = await fetchResource(href, resources[key]);
    if (fetched === 'no-store') delete resources[key];
    else if (fetched) resources[key] = fetched;
    if (getTotalBytes(copy) > MINI_APP_CACHE_LIMIT_BYTES) {
      // Drops resources that only earlier versions of the page used.
      for (const other of Object.keys(resources)) if (!urls.has(other)) delete resources[other];
      if (getTotalBytes(copy) > MINI_APP_CACHE_LIMIT_BYTES) throw new TooBigError();
    }
    const stored = resources[key];
    if (!stored?.mime.includes('css')) continue;
    replaceCssLinks(await readBody(botUserId, stored), (link, source) => {
      addUrl(urls, sameOriginUrl(link, href));
      return source; // only the URLs are needed
    });
  }
}

const readBody = async (botUserId: string, { file }: MiniAppCachedResource) =>
  (await readText(copyPath(botUserId, file))) ?? '';

/**
 * Returns a function that fetches the newest body of a URL. It resolves with null if nothing was received; a
 * stored body is then still usable.
 */
function createResourceFetcher(botUserId: string) {
  const guard = createAccountGuard();
  return async (url: string, known?: MiniAppCachedResource) => {
    if (known && isFresh(known)) return known;
    guard();
    const downloaded = await download(url, known);
    guard();
    if (downloaded === 'not-modified') return known ? { ...known, checkedAt: Date.now() } : null;
    if (!downloaded) return null;
    const { bytes, canStore, ...metadata } = downloaded;
    return canStore ? { ...metadata, ...(await writeBody(botUserId, bytes)) } : 'no-store';
  };
}

function addUrl(urls: Map<string, URL>, url: URL | null) {
  if (url && !urls.has(getResourceKey(url))) urls.set(getResourceKey(url), url);
}

/** Returns the URLs of what a page references, by their resource keys. */
function findResourceUrls(page: string, pageUrl: string): Map<string, URL> {
  const urls = new Map<string, URL>();
  replaceElements(page, (element) => {
    const { name, source } = element;
    const isNeeded = name !== 'link' || USED_LINK_TYPES.test(getAttribute(element, 'rel'));
    const link = getAttribute(element, name === 'link' ? 'href' : 'src');
    if (isNeeded) addUrl(urls, sameOriginUrl(link, pageUrl));
    return source; // only the URLs are needed
  });
  return urls;
}
