import { perWorld } from '@/core/account-store';
import { readGif } from '@/model/readers/stickers';
import type { GifResult } from '@/model/types/stickers';
import { documentPath } from '@/platform/files';
import { smallFile } from '@/storage/small-files';
import { createRecentList } from './recent-list';

const MOST_GIFS = 40;

/** Shared by all accounts of a device. The decoy chats have their own. */
const recentGifs = perWorld(() =>
  createRecentList<GifResult>(smallFile(documentPath('gifs-recent.json')), readGif, MOST_GIFS),
);

/** Returns the recent GIFs, newest first. */
export const loadRecentGifs = (): Promise<GifResult[]> => recentGifs().load();

export function recordRecentGif(gif: GifResult) {
  void recentGifs().add(gif);
}
