import { fetchRecentStickers, putRecentStickers } from '@/api/stickers-api';
import { perAccountAndMode } from '@/core/account-store';
import type { StickerLink } from '@/model/contents/sticker';
import { parseStickerLink } from '@/model/parsers/stickers';
import { accountFile } from '@/storage/decoy-aware-files';
import { createRecentList } from './recent-list';

const RECENT_STICKERS_MAX = 30;
const RECENT_SYNC_DELAY_MS = 800;

const recentStickers = perAccountAndMode(
  () => ({
    list: createRecentList<StickerLink>(
      accountFile('stickers-recent'),
      parseStickerLink,
      RECENT_STICKERS_MAX,
    ),
    upload: undefined as ReturnType<typeof setTimeout> | undefined,
    /** Number of changes so far, and how many of them the server has. */
    changes: 0,
    sent: 0,
    /** What the server has not received yet: IDs of stickers, and whether all older ones were cleared. */
    unsent: new Set<string>(),
    isCleared: false,
  }),
  ({ upload }) => clearTimeout(upload),
);
type Memory = ReturnType<typeof recentStickers>;

/**
 * Returns the list as this device knows it, newest first. `onServerList` is called if a list from the server
 * replaces it.
 */
export async function loadRecentStickers(
  onServerList?: (stickers: StickerLink[]) => void,
): Promise<StickerLink[]> {
  const memory = recentStickers();
  const known = await memory.list.load();
  if (onServerList) {
    takeServerList(memory, known.length > 0, onServerList).catch(() => {}); // the local list stays displayed
  }
  return known;
}

async function takeServerList(
  memory: Memory,
  hasOwn: boolean,
  onServerList: (stickers: StickerLink[]) => void,
) {
  // The server's list must not undo changes that the server has not received yet.
  if (memory.changes !== memory.sent) return uploadSoon(memory);
  const { changes } = memory;
  const stickers = await fetchRecentStickers();
  if (memory.changes !== changes || memory !== recentStickers()) return;
  if (stickers.length === 0 && hasOwn) return uploadSoon(memory);
  onServerList(await memory.list.replace(stickers));
}

export function recordRecentSticker(sticker: StickerLink) {
  changeList((memory) => {
    memory.unsent.add(sticker.id);
    return memory.list.add(sticker);
  });
}

export function clearRecentStickers() {
  changeList((memory) => {
    memory.unsent.clear();
    memory.isCleared = true;
    return memory.list.replace([]);
  });
}

function changeList(change: (memory: Memory) => Promise<unknown>) {
  const memory = recentStickers();
  memory.changes += 1;
  void change(memory);
  uploadSoon(memory);
}

/** Debounces the upload, so that several changes in a row are sent as one. */
function uploadSoon(memory: Memory) {
  clearTimeout(memory.upload);
  memory.upload = setTimeout(() => {
    upload(memory).catch(() => {}); // retried when the list is next opened or changed
  }, RECENT_SYNC_DELAY_MS);
}

async function upload(memory: Memory) {
  const { changes } = memory;
  const isOutdated = () => memory.changes !== changes || memory !== recentStickers();
  const others = memory.isCleared ? [] : await fetchRecentStickers();
  let stickers = await memory.list.load();
  if (isOutdated()) return; // the newer change has its own upload
  if (others.length > 0) {
    const own = stickers.filter(({ id }) => memory.unsent.has(id));
    stickers = await memory.list.replace([...own, ...others.filter(({ id }) => !memory.unsent.has(id))]);
    if (isOutdated()) return;
  }
  await putRecentStickers(stickers);
  memory.sent = changes;
  if (isOutdated()) return;
  memory.unsent.clear();
  memory.isCleared = false;
}
