import type { StateCreator } from 'zustand';
import { getConversation, getConversations, setConversationAutoDelete } from '@/api/conversations-api';
import { createAccountStore } from '@/core/account-store';
import {
  createAccountCheck,
  createAccountGuard,
  isDecoyMode,
  rejectIfAccountChanged,
} from '@/core/current-account';
import { getLocalInboxState } from '@/messaging/inbox-state';
import { runInboxSync } from '@/messaging/inbox-sync';
import { saveConversationPrefs } from '@/messaging/pending-operations';
import { createRetry } from '@/messaging/retry';
import { isMuteOver } from '@/model/quiet-time';
import type { ConversationDetail, ConversationPrefs } from '@/model/types/chats';
import type { UserSummary } from '@/model/types/people';
import { retryAfterStorageCleanup } from '@/platform/storage-cleanup';
import {
  changeLocalConversation,
  countLocalArchive,
  deleteLocalConversation,
  getLocalConversation,
  getLocalConversations,
  listChatsWith,
  listFirstLocalConversations,
  listLocalArchivedConversations,
  listLocalConversations,
  listLocalSecretConversations,
  mergeIntoConversationList,
  upsertLocalConversation,
} from '@/storage/conversations';
import { isDeviceFullError } from '@/storage/db-errors';
import { getLocalDb, type LocalDb } from '@/storage/local-db';
import { readChainDesc } from '@/storage/messages';
import { readPendingPrefs } from '@/storage/pending-operations';
import type { LocalConversationRecord } from '@/storage/types';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import { useGroupMemberNamesStore } from '../group-member-names-store';
import { hasWithheldSpaces, removeRevealedSpaces } from '../revealed-spaces';
import { createCoalescedReader } from './coalesced-reader';
import { fetchFullList, writeArchive } from './full-sync';
import { trackLocalChanges } from './local-changes';
import { noteArchivedMutation, noteUnreadMutation, recordRenamed } from './mutations';
import {
  archiveCounts,
  EMPTY_CHAT_LIST,
  secretCounts,
  shareUnchangedConversations,
  toLocalRecord,
} from './records';
import type { ConversationListState } from './types';
import { forgetUnsavedChats, trackIfUnsaved, withUnsavedChats } from './unsaved-chats';

const log = createDevLogger('conversation-list');

/** After this time, the server's full lists are fetched again, including the archive. */
const FULL_SYNC_AGE_MS = 600_000;

/**
 * How often all lists are fetched again because the server returned no inbox revision. A server that never
 * returns one must not have to send them every half minute.
 */
const MAX_REVISION_RETRIES = 5;

type Chat = LocalConversationRecord;

const sync = () => useConversationListStore.getState().syncFromServer();

/** Retries a sync after which the device still has no list, or no inbox revision to fetch changes from. */
const scheduleSync = createRetry(sync);

/** Retries a sync that did not store all chats, ever less often, because each attempt fetches all lists. */
const scheduleCompletion = createRetry(sync, FULL_SYNC_AGE_MS);

const initialize: StateCreator<ConversationListState> = (set, get) => {
  let fullSyncAt = 0;
  let archiveFetchedAt = 0;
  let runningSync: Promise<void> | null = null;
  let failedSyncs = 0;
  let incompleteSyncs = 0;
  let isFullSyncRequested = false;
  let localLoad: Promise<void> | null = null;
  /** The list contains every chat on the device. */
  let isListLoaded = false;

  const showChats = (chats: Chat[]) =>
    set((state) => ({ conversations: shareUnchangedConversations(state.conversations, chats) }));

  const findInList = (conversationId: string) =>
    get().conversations.find((chat) => chat.conversationId === conversationId);

  /**
   * Returns whether the list already has these values. True for archived and hidden chats, which are not in
   * it.
   */
  function hasValues(conversationId: string, fields: Partial<Chat>): boolean {
    const chat = findInList(conversationId);
    return !chat || Object.entries(fields).every(([name, value]) => chat[name as keyof Chat] === value);
  }

  function updateInList(conversationId: string, fields: Partial<Chat>) {
    if (hasValues(conversationId, fields)) return;
    set(({ conversations }) => ({
      conversations: conversations.map((chat) =>
        chat.conversationId === conversationId ? { ...chat, ...fields } : chat,
      ),
    }));
  }

  /** Shows the change before it is stored. If an earlier read has undone it, the chat is read again. */
  async function updateOptimistically(conversationId: string, fields: Partial<Chat>) {
    const write = changeLocalConversation(conversationId, fields);
    updateInList(conversationId, fields);
    await write;
    // The counts of the archive and the hidden folder may change.
    const isUnlisted = !findInList(conversationId);
    if (isUnlisted || !hasValues(conversationId, fields)) await refreshFromLocal([conversationId]);
  }

  const refreshFromLocal = createCoalescedReader(async (conversationIds) => {
    if (conversationIds && isListLoaded) return reloadChats(conversationIds);
    showChats(withUnsavedChats(await listLocalConversations()));
    isListLoaded = true;
    await get().refreshSecretFromLocal();
  });

  async function reloadChats(conversationIds: string[]) {
    if (conversationIds.length === 0) return;
    const stored = await getLocalConversations(conversationIds);
    const changed = withUnsavedChats(stored, conversationIds);
    const areListed = () => conversationIds.every((id) => findInList(id) !== undefined);
    const wereListed = areListed();
    showChats(mergeIntoConversationList(get().conversations, conversationIds, changed));
    // The counts of the archive and the hidden folder change only when a chat was in one of them, or is now.
    if (!wereListed || !areListed())
      await Promise.all([refreshArchiveCounts(), get().refreshSecretFromLocal()]);
  }

  /**
   * Stores and shows settings that the server already has. A device too full to store them shows them until
   * it reads the chat again. Moving the chat to another list fails instead: that list would not contain it.
   */
  async function storeAndShowSettings(
    conversationId: string,
    settings: Partial<Chat>,
    db: Promise<LocalDb> = getLocalDb(),
  ) {
    try {
      await retryAfterStorageCleanup(() => changeLocalConversation(conversationId, settings, db));
    } catch (error) {
      if (!isDeviceFullError(error) || 'archived' in settings || 'secret' in settings) throw error;
      const chat = findInList(conversationId);
      if (chat)
        showChats(
          mergeIntoConversationList(get().conversations, [conversationId], [{ ...chat, ...settings }]),
        );
      return;
    }
    await refreshFromLocal([conversationId]);
  }

  /**
   * Changes settings on the server, then here. If the decoy chats are displayed by then, stores them with the
   * real ones all the same, but rejects, so that nothing reports the change.
   */
  async function changeSettings(conversationId: string, prefs: ConversationPrefs, settings: Partial<Chat>) {
    const db = getLocalDb();
    await Promise.all([db, saveConversationPrefs(conversationId, prefs)]);
    await storeAndShowSettings(conversationId, settings, db);
  }

  async function removeExpiredMute(conversationId: string) {
    await changeLocalConversation(conversationId, { muted: false, mutedUntil: null });
    await refreshFromLocal([conversationId]);
    // Another device may have muted the chat again since this one was last in use.
    const detail = await getConversation(conversationId);
    if (isMuteOver(detail)) await saveConversationPrefs(conversationId, { muted: false });
    else if (detail.muted)
      await storeAndShowSettings(conversationId, { muted: true, mutedUntil: detail.mutedUntil ?? null });
  }

  async function loadFromDevice() {
    try {
      // First: hidden chats are left out of everything that is rendered.
      const secretRefresh = get().refreshSecretFromLocal();
      const readFirstChats = () =>
        Promise.all([
          isListLoaded ? [] : listFirstLocalConversations(),
          // The archive row is above the chats and would push them down.
          refreshArchiveCounts().catch(() => {}),
        ]);
      // Read while revealed spaces are being removed from the device. If there were any, read again below.
      const removal = removeRevealedSpaces();
      const firstChats = readFirstChats();
      firstChats.catch(() => {}); // handled below
      await rejectIfAccountChanged(removal);
      // The server responds while the list is being rendered.
      if (!isListLoaded) void runInboxSync('foreground');
      const [chats] = await rejectIfAccountChanged(hasWithheldSpaces() ? readFirstChats() : firstChats);
      await secretRefresh;
      // An empty result proves nothing: only the whole list can show that there are no chats.
      if (!isListLoaded && chats.length > 0) {
        showChats(chats);
        set({ isLoadingInitial: false });
      }
      await refreshFromLocal();
    } catch (error) {
      log('loadLocalFirst: local cache unavailable — continuing with server sync only', { error });
      set({ isLoadingInitial: false });
      return;
    }
    set({ isLoadingInitial: false });
    for (const chat of get().conversations) {
      // If this fails, the next full list brings the server's state.
      if (isMuteOver(chat)) removeExpiredMute(chat.conversationId).catch(() => {});
    }
  }

  /**
   * Returns whether this device has ever had a list. Only then does an empty one mean that there are no
   * chats.
   */
  async function hasHadList(): Promise<boolean> {
    if (get().conversations.length > 0) return true;
    const inbox = await getLocalInboxState().catch(() => null);
    return Boolean(inbox?.revision);
  }

  async function syncOnce(full: boolean) {
    if (full || isOver(fullSyncAt, FULL_SYNC_AGE_MS)) return get().runFullSync();
    const inbox = await getLocalInboxState().catch(() => null);
    if (!inbox?.revision || inbox.needsFullSync) return get().runFullSync();
    await runInboxSync('foreground');
    await refreshFromLocal([]); // waits for the read that the sync has started
  }

  return {
    ...EMPTY_CHAT_LIST,

    loadLocalFirst() {
      localLoad ??= loadFromDevice().finally(() => {
        localLoad = null;
      });
      return localLoad;
    },

    syncFromServer({ full = false } = {}) {
      if (runningSync) {
        isFullSyncRequested ||= full;
        return runningSync;
      }
      const syncAll = async () => {
        await syncOnce(full);
        if (!isFullSyncRequested) return;
        isFullSyncRequested = false;
        await syncOnce(/* full */ true);
      };
      const isSameAccount = createAccountCheck();
      const canRetry = () => isSameAccount() && !isDecoyMode();
      runningSync = syncAll()
        .then(async () => {
          set({ isComplete: true });
          const inbox = await getLocalInboxState().catch(() => null);
          // Without an inbox revision, the device could not fetch what changes from now on.
          const lacksRevision = inbox?.revision === null && canRetry();
          if (lacksRevision && failedSyncs < MAX_REVISION_RETRIES) scheduleSync(failedSyncs++);
          else failedSyncs = 0;
        })
        .catch(async (error) => {
          log('syncFromServer failed (local list still shown)', { error });
          if (await hasHadList()) set({ isComplete: true });
          const inbox = await getLocalInboxState().catch(() => null);
          const scheduleRetry = isDeviceFullError(error) ? scheduleCompletion : scheduleSync;
          if (!inbox?.revision && canRetry()) scheduleRetry(failedSyncs++);
        })
        .then(async () => {
          const inbox = await getLocalInboxState().catch(() => null);
          if (inbox?.needsFullSync && canRetry()) scheduleCompletion(incompleteSyncs++);
          else incompleteSyncs = 0;
        })
        .finally(() => {
          runningSync = null;
        });
      return runningSync;
    },

    async runFullSync() {
      const checkAccount = createAccountGuard();
      const descriptionById = await fetchFullList(() => void refreshFromLocal());
      checkAccount();
      fullSyncAt = Date.now();
      archiveFetchedAt = Date.now();
      set({ descriptionById });
      await Promise.all([refreshFromLocal(), refreshArchiveCounts()]);
    },

    refreshFromLocal,

    async refreshArchivedCount(force = false) {
      if (force || isOver(archiveFetchedAt, FULL_SYNC_AGE_MS)) {
        const checkAccount = createAccountGuard();
        try {
          const getLocalChanges = await trackLocalChanges();
          const archive = await getConversations(/* archived */ true);
          checkAccount();
          archiveFetchedAt = Date.now();
          const pendingPrefs = [...(await readPendingPrefs(await getLocalDb())).values()];
          if (!pendingPrefs.some((prefs) => 'archived' in prefs))
            await writeArchive(archive, getLocalChanges);
        } catch (error) {
          log('fetching the archive failed', { error }); // the device uses its own count
        }
      }
      await refreshArchiveCounts().catch(() => {});
    },

    async refreshSecretFromLocal() {
      try {
        const secret = await listLocalSecretConversations();
        if (secret.length > 0 || get().secretIds.size > 0) set(secretCounts(secret));
      } catch (error) {
        log('reading the hidden chats failed', { error });
      }
    },

    async setUnreadCount(conversationId, count) {
      noteUnreadMutation();
      await updateOptimistically(conversationId, { unreadCount: count });
    },

    async setUnreadMention(conversationId, flag) {
      await updateOptimistically(conversationId, { hasUnreadMention: flag });
    },

    async setUnreadReaction(conversationId, flag) {
      await updateOptimistically(conversationId, { hasUnreadReaction: flag });
    },

    async archiveConversation(conversationId) {
      noteArchivedMutation();
      const prefs = { archived: true, muted: true };
      await changeSettings(conversationId, prefs, { ...prefs, mutedUntil: null });
    },

    async unarchiveConversation(conversationId) {
      noteArchivedMutation();
      await changeSettings(conversationId, { archived: false }, { archived: false });
      await get().refreshArchivedCount();
    },

    async hideConversation(conversationId) {
      const listed = await getLocalConversation(conversationId);
      if (listed && isOwnChannel(listed)) return get().archiveConversation(conversationId);
      // An open chat may be missing from the list, but its messages are stored.
      const lastSequence =
        listed?.lastMessageSequence ?? (await readChainDesc(conversationId, null, 1))[0]?.sequence;
      await deleteLocalConversation(conversationId);
      forgetUnsavedChats([conversationId]);
      saveConversationPrefs(conversationId, { hidden: true, hiddenAfter: lastSequence ?? '0' }).catch(
        (error) => log('hide: server sync failed', { error }),
      );
      await refreshFromLocal([conversationId]);
    },

    async setSecret(conversationId, secret) {
      await changeSettings(conversationId, { secret }, { secret });
    },

    async setMuted(conversationId, muted, until = null) {
      const mutedUntil = muted ? until : null;
      const prefs: ConversationPrefs = mutedUntil ? { muted, mutedUntil } : { muted };
      await changeSettings(conversationId, prefs, { muted, mutedUntil });
    },

    async setNotificationSchedule(conversationId, { dndDays, dndFromMinutes, dndToMinutes, dndTimezone }) {
      const schedule = { dndDays, dndFromMinutes, dndToMinutes, dndTimezone };
      await changeSettings(conversationId, schedule, schedule);
    },

    async setPinned(conversationId, pinned) {
      await changeSettings(conversationId, { pinned }, { pinned });
    },

    async setAutoDelete(conversationId, seconds, applyToHistory = false) {
      const detail = await setConversationAutoDelete(conversationId, seconds, applyToHistory);
      await storeAndShowSettings(conversationId, { autoDeleteSeconds: detail.autoDeleteSeconds ?? null });
    },
  };
};

export const useConversationListStore = createAccountStore<ConversationListState>(initialize, {
  async load({ getState }) {
    await getState().loadLocalFirst();
    await getState().syncFromServer();
  },
});

/**
 * The user's own channels are archived instead of hidden: a hidden chat comes back when someone else writes
 * in it, and no one else can write in these.
 */
export const isOwnChannel = ({ isChannel, myRole }: Pick<ConversationDetail, 'isChannel' | 'myRole'>) =>
  isChannel === true && myRole === 'OWNER';

/** Lists the archived chats, newest first, from the device each time: the store only has their count. */
export const listArchivedChats = (): Promise<Chat[]> => listLocalArchivedConversations();

/** Stores a chat as the server returned it. */
export async function saveChat(detail: ConversationDetail, checkAccount: () => void) {
  const { conversations } = useConversationListStore.getState();
  const existing = conversations.find(({ conversationId }) => conversationId === detail.id);
  const record = await toLocalRecord({ detail, existing, archived: detail.archived ?? false });
  checkAccount();
  await trackIfUnsaved(record, upsertLocalConversation(record));
}

/** Shows a chat that the server has just returned, before any of its lists includes it. Never rejects. */
export async function showInList(chat: ConversationDetail): Promise<void> {
  try {
    await saveChat(chat, createAccountGuard());
    await useConversationListStore.getState().refreshFromLocal([chat.id]);
  } catch (error) {
    log('adding a chat to the list failed', { error }); // the next sync adds it
  }
}

/** Shows a user's new name and avatar in every list. Never rejects. */
export async function updatePersonInLists(person: UserSummary): Promise<void> {
  recordRenamed(person); // first: lists still in flight have the old name
  try {
    await useGroupMemberNamesStore.getState().rename([person]);
    // Includes archived and hidden chats.
    const directChats = (await listChatsWith(person.id)).filter(({ type }) => type === 'direct');
    await useConversationListStore
      .getState()
      .refreshFromLocal(directChats.map((chat) => chat.conversationId));
  } catch (error) {
    log('showing the new name of a user failed', { error }); // the next full sync brings the name
  }
}

export async function refreshArchiveCounts() {
  useConversationListStore.setState(archiveCounts(await countLocalArchive()));
}
