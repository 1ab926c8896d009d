import { joinBytes } from '@/crypto/encoding';
import { isOver } from '@/tools/is-over';
import type { Validators } from './copy-files';

/** For the page and its resources together. */
export const MINI_APP_CACHE_LIMIT_BYTES = 10 * 1024 * 1024;
const DOWNLOAD_TIMEOUT_MS = 60_000;
/** Applies to responses with neither a max-age nor a validator, even if they say `no-cache`. */
const DEFAULT_FRESHNESS_MS = 6 * 60 * 60 * 1000;

export class TooBigError extends Error {}

export interface Downloaded extends Validators {
  bytes: Uint8Array;
  mime: string;
  canStore: boolean;
}

export const stripMimeParameters = (mime: string): string => mime.split(';')[0]!.trim();

export function isFresh({ checkedAt, etag, lastModified, maxAgeMs }: Validators): boolean {
  const canRevalidate = Boolean(etag || lastModified);
  const freshForMs = maxAgeMs ?? (canRevalidate ? 0 : DEFAULT_FRESHNESS_MS);
  return !isOver(checkedAt, freshForMs);
}

/** Returns "not-modified" if the known version is still valid, null if nothing was received. */
export async function download(url: string, known?: Validators): Promise<Downloaded | 'not-modified' | null> {
  const controller = new AbortController();
  const timer = setTimeout(() => controller.abort(), DOWNLOAD_TIMEOUT_MS);
  try {
    const response = await fetch(url, {
      headers: {
        ...(known?.etag && { 'If-None-Match': known.etag }),
        ...(known?.lastModified && { 'If-Modified-Since': known.lastModified }),
      },
      signal: controller.signal,
    });
    if (response.status === 304) return 'not-modified';
    if (!response.ok) return null;
    const { headers } = response;
    const cacheControl = headers.get('cache-control') ?? '';
    const maxAge = /max-age=(\d+)/i.exec(cacheControl)?.[1];
    return {
      bytes: await readBody(response),
      mime: stripMimeParameters(headers.get('content-type') ?? ''),
      canStore: !/no-store/i.test(cacheControl),
      checkedAt: Date.now(),
      etag: headers.get('etag') ?? undefined,
      lastModified: headers.get('last-modified') ?? undefined,
      maxAgeMs: maxAge === undefined ? undefined : Number(maxAge) * 1000,
    };
  } catch (error) {
    controller.abort(); // the rest of the response is not needed
    if (error instanceof TooBigError) throw error;
    return null; // no connection
  } finally {
    clearTimeout(timer);
  }
}

async function readBody(response: Response): Promise<Uint8Array> {
  const announcedSize = Number(response.headers.get('content-length'));
  if (announcedSize > MINI_APP_CACHE_LIMIT_BYTES) throw new TooBigError();
  const reader = response.body?.getReader();
  const chunks: Uint8Array[] = [];
  let size = 0;
  for (;;) {
    const chunk = await reader?.read();
    if (!chunk?.value) return joinBytes(...chunks);
    chunks.push(chunk.value);
    size += chunk.value.length;
    if (size > MINI_APP_CACHE_LIMIT_BYTES) throw new TooBigError();
  }
}
