/**
 * Cached first paints of recent chats: a chat appears before its messages are read. A snapshot is valid only
 * for the last message and unread count it was made for, and is dropped on every local change to a message it
 * shows.
 */
import { perAccountAndMode } from '@/core/account-store';
import { TEXT_CHUNK_LENGTH } from '@/model/graphemes';
import type { MessageRow } from '@/model/types/timeline';
import { deleteFeedCache, loadFeedCacheByPrefix, saveFeedCache } from '@/storage/feed-cache';
import { onLocalMessagesChanged } from '@/storage/messages';
import type { LocalMessagesChange } from '@/storage/types';

export interface SnapshotPaint {
  /** Newest first. */
  rows: MessageRow[];
  hasMoreOlder: boolean;
  hasMoreNewer: boolean;
  unreadAnchorSequence: string | null;
  unreadAnchorPending: boolean;
  isAnchorEstimated?: boolean;
  unreadCount: number;
}

/** Taken before messages are read; the result is used only if nothing has changed since. */
export interface SnapshotToken {
  epoch: number;
  version: number;
}

interface Entry {
  key: string;
  paint: SnapshotPaint;
  savedAt: number;
}

const STORE_PREFIX = 'chatOpen:';
const SNAPSHOT_FORMAT_VERSION = 4;
const SNAPSHOT_MAX_ENTRIES = 40;

let lastEpoch = 0;
/** Only the memory is dropped with the account: stored snapshots stay in its database. */
const snapshotCache = perAccountAndMode(() => ({
  epoch: ++lastEpoch,
  entries: new Map<string, Entry>(),
  /** Maps a row key or message id to the chat whose snapshot shows it. */
  chatByRow: new Map<string, string>(),
  versions: new Map<string, number>(),
  droppedBeforeHydration: new Set<string>(),
  hydration: null as Promise<void> | null,
  hydrated: false,
}));
let notifyInvalidated: (conversationIds: string[]) => void = () => {};

const listRowIds = (paint: SnapshotPaint) =>
  paint.rows.flatMap((row) =>
    row.messageId && row.messageId !== row.key ? [row.key, row.messageId] : [row.key],
  );

function removeEntry(conversationId: string): boolean {
  const { entries, chatByRow } = snapshotCache();
  const entry = entries.get(conversationId);
  if (!entry) return false;
  for (const rowId of listRowIds(entry.paint)) {
    if (chatByRow.get(rowId) === conversationId) chatByRow.delete(rowId);
  }
  return entries.delete(conversationId);
}

function setEntry(conversationId: string, entry: Entry): void {
  const { entries, chatByRow } = snapshotCache();
  removeEntry(conversationId);
  entries.set(conversationId, entry);
  for (const rowId of listRowIds(entry.paint)) chatByRow.set(rowId, conversationId);
}

function dropSnapshot(conversationId: string): void {
  const { versions, hydrated, droppedBeforeHydration } = snapshotCache();
  versions.set(conversationId, (versions.get(conversationId) ?? 0) + 1);
  const existed = removeEntry(conversationId);
  if (!hydrated) droppedBeforeHydration.add(conversationId);
  // A stored row that could not be deleted is harmless: its key no longer matches.
  if (existed || !hydrated) deleteFeedCache(STORE_PREFIX + conversationId).catch(() => {});
}

function prune(): void {
  const { entries } = snapshotCache();
  const surplus = entries.size - SNAPSHOT_MAX_ENTRIES;
  if (surplus <= 0) return;
  const oldest = [...entries].sort(([, a], [, b]) => a.savedAt - b.savedAt).slice(0, surplus);
  for (const [conversationId] of oldest) dropSnapshot(conversationId);
}

function parseStoredEntry(json: string): Entry | null {
  try {
    const stored = JSON.parse(json);
    if (stored?.v !== SNAPSHOT_FORMAT_VERSION || typeof stored.key !== 'string') return null;
    if (!Array.isArray(stored.paint?.rows)) return null;
    return {
      key: stored.key,
      paint: stored.paint,
      savedAt: typeof stored.savedAt === 'number' ? stored.savedAt : 0,
    };
  } catch {
    return null;
  }
}

async function loadStoredSnapshots(): Promise<void> {
  const cache = snapshotCache();
  // Without stored snapshots, chats open from their messages.
  const stored = await loadFeedCacheByPrefix(STORE_PREFIX).catch(() => []);
  if (cache !== snapshotCache()) return;
  const { entries, droppedBeforeHydration } = cache;
  for (const { key, json } of stored) {
    const conversationId = key.slice(STORE_PREFIX.length);
    if (entries.has(conversationId) || droppedBeforeHydration.has(conversationId)) continue;
    const entry = parseStoredEntry(json);
    if (entry) setEntry(conversationId, entry);
  }
  cache.hydrated = true;
  droppedBeforeHydration.clear();
}

/** Reads the stored snapshots once per account. */
export function hydrateChatOpenSnapshots(): Promise<void> {
  const cache = snapshotCache();
  cache.hydration ??= loadStoredSnapshots();
  return cache.hydration;
}

export function getChatOpenSnapshot(conversationId: string, key: string): SnapshotPaint | null {
  const entry = snapshotCache().entries.get(conversationId);
  return entry?.key === key ? entry.paint : null;
}

export const getChatOpenSnapshotKey = (conversationId: string): string | null =>
  snapshotCache().entries.get(conversationId)?.key ?? null;

export function beginChatOpenSnapshot(conversationId: string): SnapshotToken {
  const { epoch, versions } = snapshotCache();
  return { epoch, version: versions.get(conversationId) ?? 0 };
}

export async function putChatOpenSnapshot(
  conversationId: string,
  key: string,
  paint: SnapshotPaint,
  token: SnapshotToken,
): Promise<void> {
  const { epoch, versions, droppedBeforeHydration } = snapshotCache();
  if (token.epoch !== epoch || token.version !== (versions.get(conversationId) ?? 0)) return;
  const savedAt = Date.now();
  setEntry(conversationId, { key, paint, savedAt });
  droppedBeforeHydration.delete(conversationId);
  prune();
  // A long text would be rewritten on every change and delay other writes. Such a chat opens from its
  // messages.
  if (paint.rows.some(({ renderText }) => renderText && renderText.length > TEXT_CHUNK_LENGTH)) return;
  const json = JSON.stringify({ v: SNAPSHOT_FORMAT_VERSION, key, savedAt, paint });
  // If this fails, the copy in memory is used until the app closes.
  await saveFeedCache(STORE_PREFIX + conversationId, json).catch(() => {});
}

export function setChatOpenSnapshotsInvalidatedListener(listener: (conversationIds: string[]) => void): void {
  notifyInvalidated = listener;
}

function findAffectedChats(change: LocalMessagesChange): Set<string> {
  const rowIds = [...(change.messageIds ?? []), ...(change.rowKeys ?? [])];
  const chatIds = rowIds.flatMap((rowId) => snapshotCache().chatByRow.get(rowId) ?? []);
  return new Set([...(change.conversationIds ?? []), ...chatIds]);
}

onLocalMessagesChanged((change) => {
  const chatIds = [...findAffectedChats(change)];
  if (chatIds.length === 0) return;
  for (const conversationId of chatIds) dropSnapshot(conversationId);
  notifyInvalidated(chatIds);
});
