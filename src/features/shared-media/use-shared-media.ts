import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { getFinalAttachmentPathIfCached } from '@/messaging/attachments/cache';
import type { SharedMediaEntry, SharedMediaTab } from '@/model/types/groups';
import type { ConversationContext } from '@/model/types/timeline';
import { createPeriodicYield } from '@/platform/periodic-yield';
import { onBackOnline } from '@/session/server-events';
import type { MessageText } from '@/storage/messages';
import { readWholeHistory } from '@/store/message-store';
import { onMessagesRemoved } from '@/store/removed-messages';
import { removeFromViewers } from '@/store/viewer-stores';
import { extractEntries, type FoundEntry, SHARED_MEDIA_TABS } from './classify';

/** Entries loaded for a tab at a time. */
const PAGE_SIZE = 60;
const PRELOADED_IMAGES = 24;
/** Maximum number of pages fetched from the server's history per request for more. */
const MAX_FETCHED_PAGES = 6;

type Entries = Readonly<Record<SharedMediaTab, readonly SharedMediaEntry[]>>;

const NO_ENTRIES: Entries = { media: [], files: [], links: [], music: [], voice: [] };

export interface SharedMediaState {
  /** Newest first. */
  byTab: Entries;
  hasMore: boolean;
  /**
   * Loading has failed, usually because the device went offline. Continues once back online, or on request.
   */
  hasFailed: boolean;
  loading: boolean;
  /** Loads another page of a tab. */
  loadMore(tab: SharedMediaTab): void;
  /** Removes whole messages or single entries by their keys. */
  removeMessages(keys: string[]): void;
}

const INITIAL_STATE = { byTab: NO_ENTRIES, hasMore: true, hasFailed: false, loading: false };

type Sequenced = Pick<FoundEntry, 'sequence'>;

/** Sequences are decimal strings: the longer one is higher. */
function newestFirst({ sequence: a }: Sequenced, { sequence: b }: Sequenced): number {
  if (a.length !== b.length) return b.length - a.length;
  if (a === b) return 0;
  return a < b ? 1 : -1;
}

/** Looks up the files of the first images in advance, so that they appear together with their tiles. */
const preloadImages = (entries: FoundEntry[]) =>
  Promise.all(
    entries
      .slice(0, PRELOADED_IMAGES)
      .map(({ attachment }) => getFinalAttachmentPathIfCached(attachment!).catch(() => null)),
  );

/** Reads the history of a chat until the visible tab has enough entries, then waits for the next request. */
function createHistoryReader(
  context: ConversationContext,
  updateState: (changes: Partial<SharedMediaState>) => void,
) {
  type EntriesByTab = Record<SharedMediaTab, FoundEntry[]>;
  const createEmpty = (): EntriesByTab => ({ media: [], files: [], links: [], music: [], voice: [] });
  let foundEntries = createEmpty();
  /**
   * After a failure, reading starts again. These are the entries found before that it has not reached yet.
   */
  let previousEntries = createEmpty();
  /** Ids of messages, and keys of single entries. */
  const removedIds = new Set<string>();
  let tab: SharedMediaTab = 'media';
  let wantedCount = 0;
  let isCancelled = false;
  let isRunning = false;
  let isComplete = false;
  let hasFailed = false;
  let fetchedPages = 0;
  let resume = () => {};
  const hasEnough = () => foundEntries[tab].length >= wantedCount;
  const yieldPeriodically = createPeriodicYield();

  const getVisibleEntries = (): Entries => {
    const isVisible = ({ messageId, key }: FoundEntry) => !removedIds.has(messageId) && !removedIds.has(key);
    const listVisible = (id: SharedMediaTab) =>
      [...foundEntries[id], ...previousEntries[id]].filter(isVisible);
    return Object.fromEntries(SHARED_MEDIA_TABS.map(({ id }) => [id, listVisible(id)])) as never;
  };
  /** Lists the entries of all messages that still exist, including entries that were removed one by one. */
  const listEntries = () =>
    SHARED_MEDIA_TABS.flatMap(({ id }) => [...foundEntries[id], ...previousEntries[id]]).filter(
      ({ messageId }) => !removedIds.has(messageId),
    );
  const listFiles = () => listEntries().flatMap(({ attachment }) => attachment ?? []);
  const remove = (keys: string[]) => {
    for (const id of keys) removedIds.add(id);
    updateState({ byTab: getVisibleEntries() });
  };
  /** Drops previous entries that are as new as the messages just read, which have replaced them. */
  const dropPassedEntries = (texts: MessageText[]) => {
    const oldest = [...texts].sort(newestFirst).at(-1);
    if (!oldest) return;
    for (const { id } of SHARED_MEDIA_TABS) {
      previousEntries[id] = previousEntries[id].filter((entry) => newestFirst(entry, oldest) > 0);
    }
  };
  const readHistory = async () => {
    isRunning = true;
    hasFailed = false;
    const isRepeatedPass = Object.values(foundEntries).some((entries) => entries.length > 0);
    previousEntries = foundEntries;
    foundEntries = createEmpty();
    updateState({ loading: true, hasFailed });
    isComplete = await readWholeHistory(
      context,
      () => isCancelled,
      async (texts, hasMore, isFetched) => {
        const changed = new Set<SharedMediaTab>();
        for (const text of texts) {
          for (const [tabId, entry] of extractEntries(context.conversationId, text)) {
            foundEntries[tabId].push(entry);
            changed.add(tabId);
          }
          await yieldPeriodically();
        }
        if (isCancelled) return;
        // Messages that fill a gap in the history arrive late and belong further up.
        for (const tabId of changed) foundEntries[tabId].sort(newestFirst);
        if (changed.has('media')) await preloadImages(foundEntries.media);
        if (isCancelled) return;
        if (isRepeatedPass) dropPassedEntries(texts);
        if (isRepeatedPass || changed.size > 0) updateState({ byTab: getVisibleEntries() });
        if (isFetched) fetchedPages += 1;
        const shouldReadOn = !hasEnough() && fetchedPages < MAX_FETCHED_PAGES;
        if (!hasMore || shouldReadOn) return;
        updateState({ loading: false });
        await new Promise<void>((resolve) => {
          resume = resolve;
        });
        if (!isCancelled) updateState({ loading: true });
      },
    ).catch(() => false);
    isRunning = false;
    hasFailed = !isComplete;
    if (!isCancelled) updateState({ loading: false, hasMore: !isComplete, hasFailed });
  };

  const readUntil = (nextTab: SharedMediaTab, count: number) => {
    if (isComplete) return;
    tab = nextTab;
    fetchedPages = 0;
    wantedCount = count;
    if (!isRunning) void readHistory();
    else if (!hasEnough()) resume();
  };

  return {
    /** Loads the first page of a tab, unless it is loaded already. */
    openTab(nextTab: SharedMediaTab) {
      if (!hasFailed) readUntil(nextTab, Math.max(PAGE_SIZE, foundEntries[nextTab].length));
    },
    /** Loads the next page of a tab. Also continues after a failure. */
    loadMore: (nextTab: SharedMediaTab) => readUntil(nextTab, foundEntries[nextTab].length + PAGE_SIZE),
    remove,
    listMessageIds: () => [...new Set(listEntries().map(({ messageId }) => messageId))],
    /** Removes deleted messages, also from a viewer that was opened here. */
    removeDeletedMessages(deletedIds: ReadonlySet<string>) {
      const filesBefore = listFiles();
      remove([...deletedIds]);
      removeFromViewers(filesBefore, listFiles());
    },
    cancel() {
      isCancelled = true;
      resume();
    },
  };
}

/** Returns the files and links of a chat by tab, from the history on the device and on the server. */
export function useSharedMedia(
  context: ConversationContext | null,
  tab: SharedMediaTab,
  enabled = true,
): SharedMediaState {
  const conversationId = context?.conversationId;
  const [state, setState] = useState(INITIAL_STATE);
  const reader = useRef<ReturnType<typeof createHistoryReader> | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another chat starts over
  useEffect(() => {
    if (!context) return;
    const newReader = createHistoryReader(context, (changes) =>
      setState((previousState) => ({ ...previousState, ...changes })),
    );
    reader.current = newReader;
    const stop = onMessagesRemoved(
      context.conversationId,
      newReader.listMessageIds,
      newReader.removeDeletedMessages,
    );
    return () => {
      stop();
      newReader.cancel();
      reader.current = null;
      setState(INITIAL_STATE);
    };
  }, [conversationId]);
  const { hasMore, hasFailed } = state;
  useEffect(() => {
    if (conversationId && enabled && hasMore) reader.current?.openTab(tab);
  }, [conversationId, tab, enabled, hasMore]);
  useEffect(() => {
    if (hasFailed && enabled) return onBackOnline(() => reader.current?.loadMore(tab));
  }, [hasFailed, enabled, tab]);

  const loadMore = useCallback((requestedTab: SharedMediaTab) => reader.current?.loadMore(requestedTab), []);
  const removeMessages = useCallback((keys: string[]) => reader.current?.remove(keys), []);
  return useMemo(() => ({ ...state, loadMore, removeMessages }), [state, loadMore, removeMessages]);
}
