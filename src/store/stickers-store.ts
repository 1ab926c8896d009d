import {
  addSticker,
  createPack,
  deletePack,
  deleteSticker,
  fetchMyPacks,
  installPack,
  reorderPacks,
  stickerFileUrl,
  uninstallPack,
} from '@/api/stickers-api';
import { createAccountStore } from '@/core/account-store';
import { asNumber, asObject } from '@/model/contents/values';
import { parseAll } from '@/model/parsers/parser';
import { parseStickerPack } from '@/model/parsers/stickers';
import type { Sticker, StickerPack } from '@/model/types/stickers';
import { prefetchPictures } from '@/platform/image-cache';
import { ApiError } from '@/session/api-client';
import { accountFile } from '@/storage/decoy-aware-files';
import { isDeepEqual } from '@/tools/is-deep-equal';
import { isOver } from '@/tools/is-over';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { createStaleResponseGuard } from '@/tools/stale-response-guard';

const PACKS_CACHE_TTL_MS = 6 * 60 * 60 * 1000;

interface StickersState {
  /** Installed and own packs, in the user's order. */
  packs: StickerPack[];
  /** The device or the server has returned them, or the request has failed. */
  loaded: boolean;
  /** This server does not support stickers. */
  unavailable: boolean;
  /** The request failed: an empty list means nothing. */
  hasFailed: boolean;
  /**
   * Queries the server only if the list is old, or with `force`. Never rejects; returns whether the list is
   * up to date.
   */
  refresh(force?: boolean): Promise<boolean>;
  install(pack: StickerPack): Promise<void>;
  /** Applied immediately. A failed change is reverted, and its error thrown. */
  uninstall(packId: string): Promise<void>;
  reorder(packIds: string[]): Promise<void>;
  createPack(title: string): Promise<StickerPack>;
  /** `image` is base64-encoded. */
  addSticker(packId: string, image: string, emojis: string): Promise<Sticker>;
  deleteSticker(sticker: Sticker): Promise<void>;
  /** Deletes the pack for everyone who has it. */
  deletePack(packId: string): Promise<void>;
}

type Change = (packs: StickerPack[]) => StickerPack[];

export const useStickersStore = createAccountStore<StickersState>((set, get) => {
  const file = accountFile('stickers-packs');
  let cacheRead: Promise<void> | null = null;
  /** 0 when the server must be queried, whatever is cached. */
  let savedAt = 0;
  /** As last returned or confirmed by the server. */
  let confirmedPacks: StickerPack[] = [];
  /** Already displayed, but still being sent to the server. */
  const pendingChanges = new Set<Change>();
  const withLock = createKeyedQueue();
  const responseGuard = createStaleResponseGuard();

  function applyPendingChanges(): StickerPack[] {
    let packs = confirmedPacks;
    for (const change of pendingChanges) packs = change(packs);
    return packs;
  }

  function save(packs: StickerPack[]) {
    const isOutdated = savedAt === 0 || pendingChanges.size > 0; // the app may close before they are sent
    // Without the file, the packs are fetched at the next start.
    file.write(JSON.stringify({ savedAt: isOutdated ? 0 : Date.now(), packs })).catch(() => {});
  }

  function show() {
    const packs = applyPendingChanges();
    if (!get().loaded || !isDeepEqual(packs, get().packs)) set({ packs, loaded: true });
    save(packs);
  }

  function applyPacks(packs: StickerPack[]) {
    confirmedPacks = packs;
    savedAt = Date.now();
    set({ unavailable: false, hasFailed: false });
    show();
    const imageUrls = packs.flatMap(({ stickers }) => stickers.map(({ id }) => stickerFileUrl(id)));
    if (imageUrls.length > 0) prefetchPictures(imageUrls).catch(() => {}); // fetched when they are displayed
  }

  async function readCache() {
    const cache = asObject(JSON.parse((await file.read()) ?? 'null'));
    if (!cache || get().loaded) return;
    confirmedPacks = parseAll(cache.packs, parseStickerPack);
    savedAt = asNumber(cache.savedAt) ?? 0;
    set({ packs: confirmedPacks, loaded: true });
  }

  async function requestAndRefresh<Result>(request: () => Promise<Result>): Promise<Result> {
    const result = await request();
    responseGuard.invalidate();
    await get().refresh(/* force */ true);
    return result;
  }

  async function changeOptimistically(change: Change, request: () => Promise<void>) {
    pendingChanges.add(change);
    show();
    try {
      await withLock('packs', request);
      responseGuard.invalidate();
      confirmedPacks = change(confirmedPacks);
    } finally {
      pendingChanges.delete(change);
      show();
    }
  }

  return {
    packs: [],
    loaded: false,
    unavailable: false,
    hasFailed: false,

    async refresh(force = false) {
      cacheRead ??= readCache().catch(() => {}); // a damaged file counts as missing
      await cacheRead;
      if (!force && !isOver(savedAt, PACKS_CACHE_TTL_MS)) return true;
      try {
        await responseGuard.request(fetchMyPacks, applyPacks);
        return true;
      } catch (error) {
        // The cached list may lack the change that forced this refresh, so the next one must query the
        // server.
        if (force && savedAt) {
          savedAt = 0;
          save(applyPendingChanges());
        }
        const unavailable = error instanceof ApiError && error.status === 404;
        set({ loaded: true, unavailable, hasFailed: !unavailable });
        return unavailable;
      }
    },

    install: (pack) => requestAndRefresh(() => installPack(pack.id)),

    uninstall: (packId) =>
      changeOptimistically(
        (packs) => packs.filter(({ id }) => id !== packId),
        () => uninstallPack(packId),
      ),

    reorder: (packIds) =>
      changeOptimistically(
        (packs) => [
          ...packIds.flatMap((packId) => packs.find(({ id }) => id === packId) ?? []),
          ...packs.filter(({ id }) => !packIds.includes(id)), // added since
        ],
        () => reorderPacks(packIds),
      ),

    createPack: (title) => requestAndRefresh(() => createPack(title)),
    addSticker: (packId, image, emojis) => requestAndRefresh(() => addSticker(packId, image, emojis)),
    deleteSticker: (sticker) => requestAndRefresh(() => deleteSticker(sticker.id)),
    deletePack: (packId) => requestAndRefresh(() => deletePack(packId)),
  };
});
