import { standsInFor } from '@/core/not-built';
import type { MiniAppCachedSession } from '@/model/types/bots';

/** Copies of mini apps that open without a connection. */
standsInFor('bots');

export const getMiniAppCacheSize = (): number => 0;

export async function clearMiniAppCache(): Promise<void> {}

export async function purgeStaleMiniAppCaches(_now: number): Promise<void> {}

export const getCachedMiniAppSession = async (_botUserId: string): Promise<MiniAppCachedSession | null> =>
  null;

export async function rememberMiniAppOpened(
  _botUserId: string,
  _session: MiniAppCachedSession | null,
): Promise<void> {}

export async function refreshMiniAppCache(
  _botUserId: string,
  _url: string,
  _session: MiniAppCachedSession,
): Promise<void> {}

export async function forgetMiniAppCache(_botUserId: string): Promise<void> {}

/** Runs in the page, and hands over what it fetches: {kpCache: "put", key, mime, b64}. */
export const MINI_APP_CAPTURE_SCRIPT = '';

export async function captureMiniAppResource(
  _botUserId: string,
  _key: string,
  _mime: string,
  _base64: string,
): Promise<void> {}

export const buildOfflinePage = async (
  _botUserId: string,
): Promise<{ html: string; baseUrl: string } | null> => null;
