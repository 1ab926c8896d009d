import { perAccountAndMode } from '@/core/account-store';
import { parseGif } from '@/model/parsers/stickers';
import type { GifResult } from '@/model/types/stickers';
import { documentPath } from '@/platform/files';
import { decoyAwareFile } from '@/storage/decoy-aware-files';
import { createRecentList } from './recent-list';

const MAX_GIFS = 40;

/** Shared by all accounts of a device. The decoy chats have their own. */
const recentGifs = perAccountAndMode(() =>
  createRecentList<GifResult>(decoyAwareFile(documentPath('gifs-recent.json')), parseGif, MAX_GIFS),
);

/** Returns the recent GIFs, newest first. */
export const loadRecentGifs = (): Promise<GifResult[]> => recentGifs().load();

export function recordRecentGif(gif: GifResult) {
  void recentGifs().add(gif);
}
