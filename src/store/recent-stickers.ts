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
type RecentStickersState = ReturnType<typeof recentStickers>;

/**
 * Returns the list as this device knows it, newest first. `onServerList` is called if a list from the server
 * replaces it.
 */
export async function loadRecentStickers(
  onServerList?: (stickers: StickerLink[]) => void,
): Promise<StickerLink[]> {
  const state = recentStickers();
  const known = await state.list.load();
  if (onServerList) {
    applyServerList(state, known.length > 0, onServerList).catch(() => {}); // the local list stays displayed
  }
  return known;
}

async function applyServerList(
  state: RecentStickersState,
  hasLocalStickers: boolean,
  onServerList: (stickers: StickerLink[]) => void,
) {
  // The server's list must not undo changes that the server has not received yet.
  if (state.changes !== state.sent) return uploadDebounced(state);
  const { changes } = state;
  const stickers = await fetchRecentStickers();
  if (state.changes !== changes || state !== recentStickers()) return;
  if (stickers.length === 0 && hasLocalStickers) return uploadDebounced(state);
  onServerList(await state.list.replace(stickers));
}

export function recordRecentSticker(sticker: StickerLink) {
  changeList((state) => {
    state.unsent.add(sticker.id);
    return state.list.add(sticker);
  });
}

export function clearRecentStickers() {
  changeList((state) => {
    state.unsent.clear();
    state.isCleared = true;
    return state.list.replace([]);
  });
}

function changeList(change: (state: RecentStickersState) => Promise<unknown>) {
  const state = recentStickers();
  state.changes += 1;
  void change(state);
  uploadDebounced(state);
}

/** Debounces the upload, so that several changes in a row are sent as one. */
function uploadDebounced(state: RecentStickersState) {
  clearTimeout(state.upload);
  state.upload = setTimeout(() => {
    upload(state).catch(() => {}); // retried when the list is next opened or changed
  }, RECENT_SYNC_DELAY_MS);
}

async function upload(state: RecentStickersState) {
  const { changes } = state;
  const isOutdated = () => state.changes !== changes || state !== recentStickers();
  const others = state.isCleared ? [] : await fetchRecentStickers();
  let stickers = await state.list.load();
  if (isOutdated()) return; // the newer change has its own upload
  if (others.length > 0) {
    const unsentStickers = stickers.filter(({ id }) => state.unsent.has(id));
    stickers = await state.list.replace([
      ...unsentStickers,
      ...others.filter(({ id }) => !state.unsent.has(id)),
    ]);
    if (isOutdated()) return;
  }
  await putRecentStickers(stickers);
  state.sent = changes;
  if (isOutdated()) return;
  state.unsent.clear();
  state.isCleared = false;
}
