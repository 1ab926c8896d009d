import type { MiniAppCachedSession } from '@/model/types/bots';

/** A browser cannot read a page from another origin, so there are no copies. */
export const getMiniAppCacheSize = (): number => 0;

export async function clearMiniAppCache(): Promise<void> {}

export async function purgeStaleMiniAppCaches(): Promise<void> {}

export const getCachedMiniAppSession = async (): Promise<MiniAppCachedSession | null> => null;

export async function rememberMiniAppOpened(): Promise<void> {}

export async function refreshMiniAppCache(): Promise<void> {}

export async function forgetMiniAppCache(): Promise<void> {}
