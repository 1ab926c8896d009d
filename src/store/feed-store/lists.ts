/**
 * Changes to a list, whatever their cause. They do not depend on its state when a request was sent.
 *
 * A page contains the entries older than the sequence `before`, or the newest ones if it is null.
 */
import type { FeedItem } from '@/model/types/feed';
import { compareSequences } from '@/store/message-store/timeline/chain';
import { isDeepEqual } from '@/tools/is-deep-equal';
import type { FeedListState } from './types';

export const EMPTY_LIST: FeedListState = {
  items: [],
  nextCursor: null,
  hasMore: true,
  isLoading: false,
  isLoadingMore: false,
  isRefreshing: false,
  isSyncing: false,
  loaded: false,
  error: null,
};

/** A page of the server with its messages decrypted. */
export interface LoadedPage {
  items: FeedItem[];
  nextCursor: string | null;
  hasMore: boolean;
}

/** Returns where a page ends: null for the last one, which includes everything older. */
const endOf = ({ hasMore, nextCursor }: LoadedPage) => (hasMore ? nextCursor : null);

const isOlder = (sequence: string, than: string) => compareSequences(sequence, than) < 0;

/** Returns whether the list has no gap between its top and the start of a page. */
export function isLoadedUpTo(list: FeedListState, before: string | null): boolean {
  if (before === null) return true;
  if (!list.loaded) return false;
  return !list.hasMore || (list.nextCursor !== null && !isOlder(before, list.nextCursor));
}

export function hasOlderItems({ items }: FeedListState, page: LoadedPage): boolean {
  const end = endOf(page);
  return end !== null && items.some(({ sequence }) => isOlder(sequence, end));
}

/** Returns whether a page reaches down to what the list already has, with nothing missing in between. */
export function overlapsPage({ items }: FeedListState, page: LoadedPage, before: string | null): boolean {
  const end = endOf(page);
  const isInRange = ({ sequence }: FeedItem) =>
    (before === null || isOlder(sequence, before)) && (end === null || !isOlder(sequence, end));
  return end === null || items.some(isInRange);
}

/** Replaces what the list has in the page's range: entries missing from the page no longer exist. */
export function mergePage(list: FeedListState, page: LoadedPage, before: string | null): FeedListState {
  const end = endOf(page);
  const existingById = new Map(list.items.map((item) => [item.messageId, item]));
  const pageItems = page.items.map((item) => {
    const existing = existingById.get(item.messageId);
    return existing && isDeepEqual(existing, item) ? existing : item;
  });
  const newer = list.items.filter(({ sequence }) => before !== null && !isOlder(sequence, before));
  const older = list.items.filter(({ sequence }) => end !== null && isOlder(sequence, end));
  const listReachesFurther =
    end !== null &&
    list.loaded &&
    (!list.hasMore || (list.nextCursor !== null && isOlder(list.nextCursor, end)));
  const { nextCursor, hasMore } = listReachesFurther ? list : page;
  const items = [...newer, ...pageItems, ...older];
  const isSame =
    items.length === list.items.length && items.every((item, index) => item === list.items[index]);
  return { ...list, items: isSame ? list.items : items, nextCursor, hasMore, loaded: true };
}

/** Ends the list where the page ends. */
export function truncateAfterPage(list: FeedListState, page: LoadedPage): FeedListState {
  const { nextCursor, hasMore } = page;
  const items = list.items.filter(({ sequence }) => nextCursor === null || !isOlder(sequence, nextCursor));
  return { ...list, items, nextCursor, hasMore };
}

interface ItemList {
  items: FeedItem[];
  loaded?: boolean;
}

/**
 * A change for every list that it concerns; the others stay the same object. Must be idempotent: a page
 * requested before the change needs it again.
 */
export type FeedChange = <List extends ItemList>(list: List, key: string) => List;

/** `change` returns null to remove the entry. */
export function changeItem(messageId: string, change: (item: FeedItem) => FeedItem | null): FeedChange {
  return (list) => {
    const item = list.items.find((existing) => existing.messageId === messageId);
    const changedItem = item && change(item);
    if (changedItem === item) return list;
    return {
      ...list,
      items: list.items.flatMap((existing) => (existing === item ? (changedItem ?? []) : existing)),
    };
  };
}

/** Inserts into lists that are loaded; the others get the entry with their page. */
export function insertItem(item: FeedItem, keys: readonly string[]): FeedChange {
  return (list, key) => {
    if (!list.loaded || !keys.includes(key)) return list;
    if (list.items.some(({ messageId }) => messageId === item.messageId)) return list;
    const firstOlder = list.items.findIndex(({ sequence }) => isOlder(sequence, item.sequence));
    const index = firstOlder === -1 ? list.items.length : firstOlder;
    return { ...list, items: [...list.items.slice(0, index), item, ...list.items.slice(index)] };
  };
}

export function filterItems(shouldKeep: (item: FeedItem) => boolean): FeedChange {
  return (list) => (list.items.every(shouldKeep) ? list : { ...list, items: list.items.filter(shouldKeep) });
}

export function applyFeedChanges<Lists extends Readonly<Record<string, ItemList>>>(
  lists: Lists,
  changes: readonly FeedChange[],
): Lists {
  const entries = Object.entries(lists).map(([key, list]) => {
    const next = changes.reduce((changed, change) => change(changed, key), list);
    return [key, next] as const;
  });
  return entries.every(([key, list]) => list === lists[key]) ? lists : (Object.fromEntries(entries) as Lists);
}
