import { standsInFor } from '@/core/not-built';

/** Copies of mini apps that open without a connection. */
standsInFor('bots');

export const getMiniAppCacheSize = (): number => 0;

export async function clearMiniAppCache(): Promise<void> {}

export async function purgeStaleMiniAppCaches(_now: number): Promise<void> {}
