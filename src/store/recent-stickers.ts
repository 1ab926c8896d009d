import { fetchRecentStickers, putRecentStickers } from '@/api/stickers-api';
import { perAccountAndMode } from '@/core/account-store';
import type { StickerLink } from '@/model/contents/sticker';
import { parseStickerLink } from '@/model/parsers/stickers';
import { accountFile } from '@/storage/decoy-aware-files';
import { createRecentList } from './recent-list';

const RECENT_STICKERS_MAX = 30;
const RECENT_SYNC_DELAY_MS = 800;

const createStickerList = (fileName: string) =>
  createRecentList<StickerLink>(accountFile(fileName), parseStickerLink, RECENT_STICKERS_MAX);

const recentStickers = perAccountAndMode(
  () => ({
    list: createStickerList('stickers-recent'),
    /** Those that the server has not received yet. */
    unsent: createStickerList('stickers-unsent'),
    uploadTimer: undefined as ReturnType<typeof setTimeout> | undefined,
    /** Number of changes so far, and how many of them the server has. */
    changeCount: 0,
    sentChangeCount: 0,
    /** Whether all older stickers were cleared since the last upload. The file outlasts a restart. */
    isCleared: false,
    clearedMarker: accountFile('stickers-cleared'),
  }),
  ({ uploadTimer }) => clearTimeout(uploadTimer),
);
type RecentStickersState = ReturnType<typeof recentStickers>;

const hasUnsentClear = async ({ isCleared, clearedMarker }: RecentStickersState) =>
  isCleared || (await clearedMarker.read()) !== null;

/**
 * Returns the list as this device knows it, newest first. `onServerList` is called if a list from the server
 * replaces it.
 */
export async function loadRecentStickers(
  onServerList?: (stickers: StickerLink[]) => void,
): Promise<StickerLink[]> {
  const state = recentStickers();
  const stickers = await state.list.load();
  if (onServerList) {
    // The local list stays displayed.
    applyServerList(state, stickers.length > 0, onServerList).catch(() => {});
  }
  return stickers;
}

async function applyServerList(
  state: RecentStickersState,
  hasLocalStickers: boolean,
  onServerList: (stickers: StickerLink[]) => void,
) {
  // The server's list must not undo changes that the server has not received yet.
  const hasUnsent = (await state.unsent.load()).length > 0 || (await hasUnsentClear(state));
  if (hasUnsent || state.changeCount !== state.sentChangeCount) return uploadDebounced(state);
  const { changeCount } = state;
  const stickers = await fetchRecentStickers();
  if (state.changeCount !== changeCount || state !== recentStickers()) return;
  if (stickers.length === 0 && hasLocalStickers) return uploadDebounced(state);
  onServerList(await state.list.replace(stickers));
}

export function recordRecentSticker(sticker: StickerLink) {
  changeList(({ list, unsent }) => {
    void unsent.add(sticker);
    void list.add(sticker);
  });
}

export function clearRecentStickers() {
  changeList((state) => {
    state.isCleared = true;
    state.clearedMarker.write('true').catch(() => {}); // then it only lasts until the app closes
    void state.unsent.replace([]);
    void state.list.replace([]);
  });
}

function changeList(change: (state: RecentStickersState) => void) {
  const state = recentStickers();
  state.changeCount += 1;
  change(state);
  uploadDebounced(state);
}

/** Debounces the upload, so that several changes in a row are sent as one. */
function uploadDebounced(state: RecentStickersState) {
  clearTimeout(state.uploadTimer);
  state.uploadTimer = setTimeout(() => {
    upload(state).catch(() => {}); // retried when the list is next opened or changed
  }, RECENT_SYNC_DELAY_MS);
}

async function upload(state: RecentStickersState) {
  const { changeCount } = state;
  const isOutdated = () => state.changeCount !== changeCount || state !== recentStickers();
  const serverStickers = (await hasUnsentClear(state)) ? [] : await fetchRecentStickers();
  const unsent = await state.unsent.load();
  let stickers = await state.list.load();
  if (isOutdated()) return; // the newer change has its own upload
  if (serverStickers.length > 0) {
    const unsentIds = new Set(unsent.map(({ id }) => id));
    stickers = await state.list.replace([
      ...unsent,
      ...serverStickers.filter(({ id }) => !unsentIds.has(id)),
    ]);
    if (isOutdated()) return;
  }
  await putRecentStickers(stickers);
  state.sentChangeCount = changeCount;
  if (isOutdated()) return;
  state.isCleared = false;
  await Promise.all([state.clearedMarker.remove(), state.unsent.replace([])]);
}
