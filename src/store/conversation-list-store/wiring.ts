import { getConversation } from '@/api/conversations-api';
import { getPublicProfile } from '@/api/users-api';
import { createAccountGuard, rejectIfAccountChanged } from '@/core/current-account';
import { debouncePerAccount } from '@/core/debounce';
import { onChatKeysChanged } from '@/crypto/chat-keys';
import {
  onInboxApplied,
  runInboxSyncDebounced,
  setListsLoader,
  setUnknownConversationsLoader,
  setUnreadMutationProbe,
} from '@/messaging/inbox-sync';
import { onQueuedChangeRejected } from '@/messaging/pending-operations';
import { spaceIdOf } from '@/model/spaces';
import { getAppState, onAppStateChange } from '@/platform/app-state';
import { closedTabChannel } from '@/platform/closed-tabs';
import { onConversationCleared, onInboxChanged, onSpaceVisibilityChanged } from '@/session/realtime-events';
import { onServerEvent } from '@/session/server-events';
import { deleteLocalConversation } from '@/storage/conversations';
import { onOtherTabWrites } from '@/storage/local-db';
import { deleteMessagesForConversation } from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { createStaleResponseGuard } from '@/tools/stale-response-guard';
import { useAuthStore } from '../auth-store';
import { isWithheldSpace } from '../revealed-spaces';
import { decryptLateTitle } from './late-titles';
import { saveChat, updatePersonInLists, useConversationListStore } from './list';
import { countMutations } from './mutations';
import { applySpaceVisibilityLocally, chatRemovals, dropHiddenSpacesLocally } from './removed-chats';
import { forgetUnsavedChats } from './unsaved-chats';

const log = createDevLogger('conversation-list');

const MAX_UNKNOWN_CHATS = 20;

/** A user who changes both name and username is fetched twice: the newer response wins. */
const responseGuard = createStaleResponseGuard();

/** Connects the list to everything that reports changes of chats. Called once per process. */
export function wireConversationList(): void {
  setUnreadMutationProbe(() => countMutations().unread);
  setUnknownConversationsLoader(saveUnknownChats);
  setListsLoader((options) => useConversationListStore.getState().syncFromServer(options));
  onQueuedChangeRejected(({ kind }) => {
    if (kind === 'conversation_prefs')
      void useConversationListStore.getState().syncFromServer({ full: true });
  });
  onInboxChanged(runInboxSyncDebounced);
  onInboxApplied((conversationIds, removedIds) => {
    forgetUnsavedChats(removedIds);
    refreshQuietly(conversationIds);
    if (removedIds.length === 0) return;
    chatRemovals.emit('chats', new Set(removedIds));
    // Nothing else reports that another user has removed this user from a space.
    dropHiddenSpacesLocally().catch((error) => log('removing spaces the user has left failed', { error }));
  });
  onOtherTabWrites((tables) => {
    if (tables.includes('local_conversations')) refreshSoon();
  });
  onServerEvent('person.changed', ({ userId }) => {
    responseGuard
      .request(() => rejectIfAccountChanged(getPublicProfile(userId)), updatePersonInLists, userId)
      // The next full sync brings the name.
      .catch((error) => log('loading a changed user failed', { error }));
  });
  onConversationCleared(({ conversationId }) => removeCleared(conversationId));
  onChatKeysChanged((conversationId) => {
    rejectIfAccountChanged(decryptLateTitle(conversationId)).then(
      (isDecrypted) => isDecrypted && refreshQuietly([conversationId]),
      (error) => log('decrypting a title failed', { error }), // the next full sync tries again
    );
  });
  onSpaceVisibilityChanged(() => {
    applySpaceVisibilityLocally().catch((error) => log('removing hidden spaces failed', { error }));
  });
  onAppStateChange(catchUp);
  // The closed tab may not have reported its last changes, or finished its sync.
  closedTabChannel.listen(catchUp);
}

const isSignedIn = () => useAuthStore.getState().status === 'authenticated';

function refreshQuietly(conversationIds?: string[]): void {
  if (!isSignedIn()) return;
  const { refreshFromLocal } = useConversationListStore.getState();
  // The next change tries again.
  refreshFromLocal(conversationIds).catch((error) => log('refreshing the list failed', { error }));
}

function catchUp(): void {
  if (getAppState() !== 'active' || !isSignedIn()) return;
  refreshQuietly();
  void useConversationListStore.getState().syncFromServer();
}

/** A hidden tab reads the list once it is visible. */
const refreshSoon = debouncePerAccount(() => {
  if (getAppState() === 'active') refreshQuietly();
});

/** Fetches and stores new chats. Returns the IDs of those that are now on the device. */
async function saveUnknownChats(conversationIds: string[]): Promise<string[]> {
  const checkAccount = createAccountGuard();
  const fetchAndSave = async (id: string) => {
    try {
      const detail = await getConversation(id);
      if (isWithheldSpace(spaceIdOf(detail))) return [];
      await saveChat(detail, checkAccount);
      return [id];
    } catch (error) {
      log('unknown conversation not loaded (the next full sync brings it)', { id, error });
      return [];
    }
  };
  return (await Promise.all(conversationIds.slice(0, MAX_UNKNOWN_CHATS).map(fetchAndSave))).flat();
}

async function removeCleared(conversationId: string): Promise<void> {
  try {
    // Deleted before its messages: a sync may bring the chat back in the meantime, and then it has to stay.
    await deleteLocalConversation(conversationId);
    await deleteMessagesForConversation(conversationId);
  } catch (error) {
    log('removing a cleared chat failed', { error }); // the next full sync removes it
  }
  refreshQuietly([conversationId]);
}
