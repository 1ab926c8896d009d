import { createDevLogger } from '@/core/dev-logger';
import { ownUserId } from '@/core/this-account';
import { resetChatOpenSnapshots } from '@/messaging/chat-open-snapshots';
import type { ConversationTimeline } from '@/model/types/timeline';
import { countStoredNewer } from '@/storage/messages/history';
import { HISTORY_PAGE_SIZE, RETAINED_TIMELINES } from './constants';
import { FRESH_TIMELINE, newestDelivered, shareUnchangedRows } from './rows';
import { activationOrder, openGeneration, preloadMarks } from './shared-state';
import { cancelSnapshotRefresh } from './snapshot-refresh';
import type { GetStore, InternalActions, MessageStoreState, Slice, TimelineActions } from './types';
import { buildRowsFromLocal, joinTail } from './window';

const log = createDevLogger('message-store');

export const INITIAL_STATE: MessageStoreState = {
  byConversation: {},
  readCursorsByConversation: {},
  readElsewhere: null,
  activeConversationId: null,
  activeConversationMeta: null,
  activeConversationAtBottom: true,
};

/** Rows that changed while a reading was under way may be newer than it: then it is read once more. */
const MAX_READINGS = 6;

/** More new messages than this are not read to join the rows shown; the chat's end then stands alone. */
const MAX_JOINED_ARRIVALS = 400;

export async function readAndPaint<T>(
  get: GetStore,
  conversationId: string,
  read: () => Promise<T>,
  paint: (result: T) => void,
): Promise<T> {
  for (let reading = 1; ; reading++) {
    const rows = get().byConversation[conversationId]?.rows;
    const result = await read();
    if (reading < MAX_READINGS && get().byConversation[conversationId]?.rows !== rows) continue;
    paint(result);
    return result;
  }
}

type TimelineSlice = TimelineActions &
  Pick<InternalActions, 'updateTimeline' | 'updateRows' | 'updateRow' | 'removeRows' | 'showStoredTail'>;

export const createTimelineSlice: Slice<TimelineSlice> = (set, get) => ({
  setActiveConversation(conversationId, context = null) {
    const evicted = new Set<string>();
    if (conversationId) {
      const at = activationOrder.indexOf(conversationId);
      if (at !== -1) activationOrder.splice(at, 1);
      activationOrder.push(conversationId);
      while (activationOrder.length > RETAINED_TIMELINES) evicted.add(activationOrder.shift()!);
    }
    set((state) => ({
      byConversation: Object.keys(state.byConversation).some((id) => evicted.has(id))
        ? Object.fromEntries(Object.entries(state.byConversation).filter(([id]) => !evicted.has(id)))
        : state.byConversation,
      activeConversationId: conversationId,
      activeConversationMeta: conversationId ? context : null,
      activeConversationAtBottom: true,
    }));
    // The rows stay unreadable until the next try.
    if (conversationId)
      get()
        .redecodeAwaitingKey(conversationId)
        .catch(() => {});
  },

  setActiveConversationAtBottom(atBottom) {
    set((state) =>
      state.activeConversationAtBottom === atBottom ? state : { activeConversationAtBottom: atBottom },
    );
  },

  clearAll() {
    resetChatOpenSnapshots();
    cancelSnapshotRefresh();
    activationOrder.length = 0;
    preloadMarks.clear();
    openGeneration.clear();
    set(INITIAL_STATE);
  },

  updateTimeline(conversationId, change, { create = false } = {}) {
    const shown = get().byConversation[conversationId]?.rows ?? [];
    set((state) => {
      const timeline = state.byConversation[conversationId] ?? (create ? FRESH_TIMELINE : undefined);
      const changes = timeline && change(timeline);
      if (!changes) return state;
      const next: ConversationTimeline = { ...timeline, ...changes };
      next.rows = shareUnchangedRows(timeline.rows, next.rows);
      const fields = Object.keys(next) as (keyof ConversationTimeline)[];
      const isKnown = state.byConversation[conversationId] !== undefined;
      if (isKnown && fields.every((field) => next[field] === timeline[field])) return state;
      return { byConversation: { ...state.byConversation, [conversationId]: next } };
    });
    // A message is stored before it is opened: a reading in between, or after a broken attempt, has no text of it.
    const rows = get().byConversation[conversationId]?.rows ?? [];
    if (rows === shown || !rows.some((row) => row.decodeStatus === 'pending' && !shown.includes(row))) return;
    get()
      .redecodeAwaitingKey(conversationId)
      .catch((error) => log('messages not opened', { conversationId, error }));
  },

  updateRows(conversationId, change) {
    get().updateTimeline(conversationId, (timeline) => {
      const rows = timeline.rows.map(change);
      return rows.some((row, index) => row !== timeline.rows[index]) ? { rows } : null;
    });
  },

  updateRow(conversationId, key, changes) {
    get().updateRows(conversationId, (row) => (row.key === key ? { ...row, ...changes } : row));
  },

  removeRows(conversationId, keys) {
    const gone = new Set(keys);
    get().updateTimeline(conversationId, (timeline) =>
      timeline.rows.some((row) => gone.has(row.key))
        ? { rows: timeline.rows.filter((row) => !gone.has(row.key)) }
        : null,
    );
  },

  async showStoredTail(conversationId, beforeShown) {
    await readAndPaint(
      get,
      conversationId,
      async () => {
        const newest = newestDelivered(get().byConversation[conversationId]?.rows ?? []);
        const above = newest ? await countStoredNewer(conversationId, newest.sequence) : 0;
        const limit =
          above < MAX_JOINED_ARRIVALS ? Math.max(HISTORY_PAGE_SIZE, above + 1) : HISTORY_PAGE_SIZE;
        const tail = await buildRowsFromLocal(conversationId, limit, ownUserId());
        return { tail, above };
      },
      ({ tail, above }) =>
        get().updateTimeline(conversationId, (timeline) => {
          if (timeline.hasMoreNewer) return null;
          const rows = joinTail(timeline.rows, tail);
          beforeShown?.(rows ?? tail);
          if (rows) return { rows };
          const { activeConversationId, activeConversationAtBottom } = get();
          const reading =
            timeline.unreadAnchorSequence !== null ||
            (activeConversationId === conversationId && !activeConversationAtBottom);
          // Somebody who reads further up keeps his place; the newest messages wait below.
          return reading
            ? { hasMoreNewer: true, pendingNewerCount: above }
            : { rows: tail, hasMoreOlder: true };
        }),
    );
  },
});
