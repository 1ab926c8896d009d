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
import { entriesOf, type FoundEntry, SHARED_MEDIA_TABS } from './classify';

/** Entries loaded for a tab at a time. */
const PORTION = 60;
const PICTURES_IN_VIEW = 24;
/** Maximum number of pages fetched from the server's history per request for more. */
const MOST_FETCHED = 6;

type Entries = Readonly<Record<SharedMediaTab, readonly SharedMediaEntry[]>>;

const NOTHING: Entries = { media: [], files: [], links: [], music: [], voice: [] };

export interface SharedMediaState {
  /** Newest first. */
  byTab: Entries;
  hasMore: boolean;
  /** A lost connection has stopped the loading. It continues once back online or on request. */
  hasFailed: boolean;
  loading: boolean;
  /** Loads another portion for the visible tab. */
  loadMore(tab: SharedMediaTab): void;
  /** Removes whole messages or single entries by their keys. */
  removeMessages(deleted: string[]): void;
}

const AT_FIRST = { byTab: NOTHING, hasMore: true, hasFailed: false, loading: false };

/** Sequences are decimal strings. */
const newestFirst = (a: Pick<FoundEntry, 'sequence'>, b: Pick<FoundEntry, 'sequence'>) =>
  b.sequence.length - a.sequence.length || (a.sequence === b.sequence ? 0 : a.sequence < b.sequence ? 1 : -1);

/** Looks up the first images in advance, so that they appear with their tiles, not some frames later. */
const findPictures = (entries: FoundEntry[]) =>
  Promise.all(
    entries
      .slice(0, PICTURES_IN_VIEW)
      .map(({ attachment }) => getFinalAttachmentPathIfCached(attachment!).catch(() => null)),
  );

/** Reads the history of a chat until the visible tab has enough entries, then waits for the next request. */
function createReader(context: ConversationContext, show: (state: Partial<SharedMediaState>) => void) {
  type Found = Record<SharedMediaTab, FoundEntry[]>;
  const nothingFound = (): Found => ({ media: [], files: [], links: [], music: [], voice: [] });
  let found = nothingFound();
  /** Entries of the previous pass that this one has not reached yet. */
  let former = nothingFound();
  const removed = new Set<string>();
  let tab: SharedMediaTab = 'media';
  let wanted = 0;
  let isCancelled = false;
  let isRunning = false;
  let isDone = false;
  let hasFailed = false;
  let fetched = 0;
  let goOn = () => {};
  const isSatisfied = () => found[tab].length >= wanted;
  const pause = createPeriodicYield();

  const shown = (): Entries => {
    const visible = ({ messageId, key }: FoundEntry) => !removed.has(messageId) && !removed.has(key);
    const all = (tab: SharedMediaTab) => [...found[tab], ...former[tab]].filter(visible);
    return Object.fromEntries(SHARED_MEDIA_TABS.map(({ id }) => [id, all(id)])) as never;
  };
  const entries = () =>
    SHARED_MEDIA_TABS.flatMap(({ id }) => [...found[id], ...former[id]]).filter(
      ({ messageId }) => !removed.has(messageId),
    );
  const files = () => entries().flatMap(({ attachment }) => attachment ?? []);
  const remove = (deleted: string[]) => {
    for (const id of deleted) removed.add(id);
    show({ byTab: shown() });
  };
  const dropFormer = (texts: MessageText[]) => {
    const oldest = [...texts].sort(newestFirst).at(-1);
    if (!oldest) return;
    for (const { id } of SHARED_MEDIA_TABS) {
      former[id] = former[id].filter((entry) => newestFirst(entry, oldest) > 0);
    }
  };
  const run = async () => {
    isRunning = true;
    hasFailed = false;
    const isRepeated = Object.values(found).some((entries) => entries.length > 0);
    former = found;
    found = nothingFound();
    show({ loading: true, hasFailed });
    const isWhole = await readWholeHistory(
      context,
      () => isCancelled,
      async (texts, moreToCome, isFetched) => {
        const changed = new Set<SharedMediaTab>();
        for (const text of texts) {
          for (const [kind, entry] of entriesOf(context.conversationId, text)) {
            found[kind].push(entry);
            changed.add(kind);
          }
          await pause();
        }
        if (isCancelled) return;
        // Messages that fill a gap in the history arrive late and belong further up.
        for (const kind of changed) found[kind].sort(newestFirst);
        if (changed.has('media')) await findPictures(found.media);
        if (isCancelled) return;
        if (isRepeated) dropFormer(texts);
        if (isRepeated || changed.size > 0) show({ byTab: shown() });
        if (isFetched) fetched += 1;
        if (!moreToCome || (!isSatisfied() && fetched < MOST_FETCHED)) return;
        show({ loading: false });
        await new Promise<void>((resolve) => {
          goOn = resolve;
        });
        if (!isCancelled) show({ loading: true });
      },
    ).catch(() => false);
    isRunning = false;
    isDone = isWhole;
    hasFailed = !isWhole;
    if (!isCancelled) show({ loading: false, hasMore: !isWhole, hasFailed });
  };

  return {
    want(nextTab: SharedMediaTab, more: boolean) {
      if (isDone || (hasFailed && !more)) return;
      tab = nextTab;
      fetched = 0;
      wanted = more ? found[tab].length + PORTION : Math.max(PORTION, found[tab].length);
      if (!isRunning) void run();
      else if (!isSatisfied()) goOn();
    },
    remove,
    messageIds: () => [...new Set(entries().map(({ messageId }) => messageId))],
    /** Removes deleted messages, also from a viewer that was opened here. */
    dropMessages(goneIds: ReadonlySet<string>) {
      const before = files();
      remove([...goneIds]);
      removeFromViewers(before, files());
    },
    end() {
      isCancelled = true;
      goOn();
    },
  };
}

/** Returns what was sent in a chat, by type, from the history on the device and on the server. */
export function useSharedMedia(
  context: ConversationContext | null,
  tab: SharedMediaTab,
  enabled = true,
): SharedMediaState {
  const conversationId = context?.conversationId;
  const [state, setState] = useState(AT_FIRST);
  const reader = useRef<ReturnType<typeof createReader> | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another chat starts over
  useEffect(() => {
    if (!context) return;
    const own = createReader(context, (change) => setState((before) => ({ ...before, ...change })));
    reader.current = own;
    const stop = onMessagesRemoved(context.conversationId, own.messageIds, own.dropMessages);
    return () => {
      stop();
      own.end();
      reader.current = null;
      setState(AT_FIRST);
    };
  }, [conversationId]);
  const { hasMore, hasFailed } = state;
  useEffect(() => {
    if (conversationId && enabled && hasMore) reader.current?.want(tab, false);
  }, [conversationId, tab, enabled, hasMore]);
  useEffect(() => {
    if (hasFailed && enabled) return onBackOnline(() => reader.current?.want(tab, true));
  }, [hasFailed, enabled, tab]);

  const loadMore = useCallback((wished: SharedMediaTab) => reader.current?.want(wished, true), []);
  const removeMessages = useCallback((deleted: string[]) => reader.current?.remove(deleted), []);
  return useMemo(() => ({ ...state, loadMore, removeMessages }), [state, loadMore, removeMessages]);
}
