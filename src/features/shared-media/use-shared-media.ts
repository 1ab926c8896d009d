import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { getFinalAttachmentPathIfCached } from '@/messaging/attachments/cache';
import type { SharedMediaEntry, SharedMediaTab } from '@/model/types/groups';
import type { ConversationContext } from '@/model/types/timeline';
import { startPacing } from '@/platform/pacing';
import { readWholeHistory } from '@/store/message-store';
import { entriesOf, type FoundEntry } from './classify';

/** Entries that a tab gets at once. */
const PORTION = 60;
const PICTURES_IN_VIEW = 24;
/** Pages of the server's history that are fetched for one wish. */
const MOST_FETCHED = 6;

type Entries = Readonly<Record<SharedMediaTab, readonly SharedMediaEntry[]>>;

const NOTHING: Entries = { media: [], files: [], links: [], music: [], voice: [] };

export interface SharedMediaState {
  /** Newest first. */
  byTab: Entries;
  hasMore: boolean;
  loading: boolean;
  /** Another portion for the tab in view. */
  loadMore(tab: SharedMediaTab): void;
  removeMessages(messageIds: string[]): void;
}

/** Sequences are decimal texts. */
const newestFirst = (a: FoundEntry, b: FoundEntry) =>
  b.sequence.length - a.sequence.length || (a.sequence === b.sequence ? 0 : a.sequence < b.sequence ? 1 : -1);

/** What the device has of the first pictures stands there with their tiles, not some frames after them. */
const findPictures = (entries: FoundEntry[]) =>
  Promise.all(
    entries
      .slice(0, PICTURES_IN_VIEW)
      .map(({ attachment }) => getFinalAttachmentPathIfCached(attachment!).catch(() => null)),
  );

/** Reads through a chat until the tab in view has what was asked for, and waits there for the next wish. */
function createReader(context: ConversationContext, show: (state: Partial<SharedMediaState>) => void) {
  const found: Record<SharedMediaTab, FoundEntry[]> = {
    media: [],
    files: [],
    links: [],
    music: [],
    voice: [],
  };
  const removed = new Set<string>();
  let tab: SharedMediaTab = 'media';
  let wanted = 0;
  let isCancelled = false;
  let isRunning = false;
  let isDone = false;
  let fetched = 0;
  let goOn = () => {};
  const isSatisfied = () => found[tab].length >= wanted;
  const pause = startPacing();

  const shown = (): Entries => {
    const visible = (entries: FoundEntry[]) => entries.filter(({ messageId }) => !removed.has(messageId));
    return Object.fromEntries(Object.entries(found).map(([id, entries]) => [id, visible(entries)])) as never;
  };
  const run = async () => {
    isRunning = true;
    show({ loading: true });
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
        // What fills a hole in the history comes late and belongs further up.
        for (const kind of changed) found[kind].sort(newestFirst);
        if (changed.has('media')) await findPictures(found.media);
        if (isCancelled) return;
        if (changed.size > 0) show({ byTab: shown() });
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
    // What a broken line has left is read once more, on a press.
    if (!isCancelled) show({ loading: false, hasMore: !isWhole });
  };

  return {
    want(nextTab: SharedMediaTab, more: boolean) {
      if (isDone) return;
      tab = nextTab;
      fetched = 0;
      wanted = more ? found[tab].length + PORTION : Math.max(PORTION, found[tab].length);
      if (!isRunning) {
        for (const entries of Object.values(found)) entries.length = 0;
        void run();
      } else if (!isSatisfied()) goOn();
    },
    remove(messageIds: string[]) {
      for (const id of messageIds) removed.add(id);
      show({ byTab: shown() });
    },
    end() {
      isCancelled = true;
      goOn();
    },
  };
}

/** What was sent in a chat, by kind. Found where it lies: on the device, or still with the server. */
export function useSharedMedia(
  context: ConversationContext | null,
  tab: SharedMediaTab,
  enabled = true,
): SharedMediaState {
  const conversationId = context?.conversationId;
  const [state, setState] = useState({ byTab: NOTHING, hasMore: true, loading: false });
  const reader = useRef<ReturnType<typeof createReader> | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another chat begins anew
  useEffect(() => {
    if (!context) return;
    const own = createReader(context, (change) => setState((before) => ({ ...before, ...change })));
    reader.current = own;
    return () => {
      own.end();
      reader.current = null;
      setState({ byTab: NOTHING, hasMore: true, loading: false });
    };
  }, [conversationId]);
  const { hasMore } = state;
  useEffect(() => {
    if (conversationId && enabled && hasMore) reader.current?.want(tab, false);
  }, [conversationId, tab, enabled, hasMore]);

  const loadMore = useCallback((wished: SharedMediaTab) => reader.current?.want(wished, true), []);
  const removeMessages = useCallback((ids: string[]) => reader.current?.remove(ids), []);
  return useMemo(() => ({ ...state, loadMore, removeMessages }), [state, loadMore, removeMessages]);
}
