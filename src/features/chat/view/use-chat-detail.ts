import { useEffect } from 'react';
import { getConversation, upgradeGroupMetadataIfNeeded } from '@/api/conversations-api';
import { createAccountGuard } from '@/core/current-account';
import { decryptOnChatKeysChange } from '@/crypto/chat-keys';
import { decryptGroupTitle } from '@/crypto/metadata';
import { prepareConversationOpenDetail } from '@/features/navigation/open-chat';
import type { ConversationDetail } from '@/model/types/chats';
import { isRetriableRequestFailure } from '@/session/api-client';
import { onEventOrReconnect, onServerEvent } from '@/session/server-events';
import { setLocalConversationDiscussionsEnabled, setLocalConversationTopics } from '@/storage/conversations';
import { ensureActiveKeyState } from '@/storage/group-key-state';
import { isRenamed, updatePersonInLists, useConversationListStore } from '@/store/conversation-list-store';
import { useGroupMemberNamesStore } from '@/store/group-member-names-store';
import { getOtherPerson } from '../actions/can-write';
import { type ChatView, useChatState, useChatView } from '../chat-view';
import { SYNCED_CHAT_SETTINGS, useSyncChatSettings } from './use-sync-chat-settings';

const LOAD_FAILED = 'Не удалось загрузить чат';

/** Settings that the user and others can change while the chat is open. */
const SETTINGS = [...SYNCED_CHAT_SETTINGS, 'pinnedMessages'] as const;

/** Updates the details of the chat: from the device, then from the server. */
export async function loadDetail(view: ChatView): Promise<void> {
  const { chatId, store } = view;
  const guard = createAccountGuard();
  const prepared = await prepareConversationOpenDetail(chatId).catch(() => null);
  if (prepared) {
    store.setState(({ detail }) => ({ detail: withLocalMembers(detail, prepared), loadError: null }));
  }
  const fetchDetail = async () => {
    let fresh: ConversationDetail;
    let initial: ConversationDetail | null;
    do {
      initial = store.getState().detail;
      fresh = withListedRole(await getConversation(chatId));
      guard();
      // Repeats if a setting changed meanwhile, such as mute or a pin: the response may lack the change.
    } while (SETTINGS.some((name) => initial?.[name] !== store.getState().detail?.[name]));
    return fresh;
  };
  const applyDetail = async (fresh: ConversationDetail) => {
    store.setState(({ detail }) => {
      const keepsMembers = !fresh.members && detail?.members;
      return { detail: keepsMembers ? { ...fresh, members: detail.members } : fresh, loadError: null };
    });
    void upgradeGroupMetadataIfNeeded(fresh);
    await storeLocally(fresh, guard);
  };
  try {
    await view.detailGuard.request(fetchDetail, applyDetail);
  } catch (error) {
    const canShowStoredDetail = isRetriableRequestFailure(error) && store.getState().detail !== null;
    if (!canShowStoredDetail) store.setState({ loadError: LOAD_FAILED });
  }
}

/** Replaces the role if the chat list has received a newer one while the request was in flight. */
function withListedRole(fresh: ConversationDetail): ConversationDetail {
  const { conversations } = useConversationListStore.getState();
  const listed = conversations.find(({ conversationId }) => conversationId === fresh.id);
  const isNewer = (listed?.groupStateVersion ?? 0) > (fresh.groupStateVersion ?? 0);
  return isNewer && listed?.myRole ? { ...fresh, myRole: listed.myRole } : fresh;
}

/** Adds the members stored on the device until those from the server have loaded. */
function withLocalMembers(
  current: ConversationDetail | null,
  prepared: ConversationDetail,
): ConversationDetail {
  if (!current) return prepared;
  if (current.members?.length || !prepared.members?.length) return current;
  return { ...current, members: prepared.members };
}

/** Stores what other parts of the app read from the device. A failure must not keep the chat from opening. */
async function storeLocally(detail: ConversationDetail, guard: () => void) {
  const ignore = () => {};
  const person = getOtherPerson(detail);
  const { conversations } = useConversationListStore.getState();
  const listed = conversations.find(({ conversationId }) => conversationId === detail.id);
  if (person && listed && isRenamed(listed, person)) await updatePersonInLists(person);
  if (detail.type !== 'group') return;
  if (detail.discussionsEnabled !== undefined) {
    await setLocalConversationDiscussionsEnabled(detail.id, detail.discussionsEnabled).catch(ignore);
  }
  if (detail.topicsEnabled !== undefined) {
    const layout = detail.topicsLayout ?? 'tabs';
    await setLocalConversationTopics(detail.id, detail.topicsEnabled, layout).catch(ignore);
  }
  if (detail.groupStateVersion)
    await ensureActiveKeyState(detail.id, 'group', detail.groupStateVersion).catch(ignore);
  guard(); // loading the keys may have taken a while
  const { storeMembers } = useGroupMemberNamesStore.getState();
  if (detail.members) await storeMembers(detail.id, detail.members).catch(ignore);
}

const useListedVersion = (chatId: string, name: 'metadataVersion' | 'groupStateVersion') =>
  useConversationListStore(
    ({ conversations }) => conversations.find((chat) => chat.conversationId === chatId)?.[name] ?? 0,
  );

/** Reloads the details whenever the connection returns, and keeps the title decrypted. */
export function useChatDetail() {
  const view = useChatView();
  useSyncChatSettings(() => void loadDetail(view));

  // A group may enable or disable topics, or display them differently.
  useEffect(
    () =>
      onEventOrReconnect(
        'conversation.topics_changed',
        () => void loadDetail(view),
        ({ conversationId }) => conversationId === view.chatId,
      ),
    [view],
  );

  // No event reports a deleted account, so that is checked whenever the person goes offline.
  useEffect(
    () =>
      onServerEvent('presence.offline', ({ userId }) => {
        const { detail } = view.store.getState();
        if (getOtherPerson(detail)?.id === userId) void loadDetail(view);
      }),
    [view],
  );

  // Someone in this chat has a new name or photo.
  useEffect(
    () =>
      onServerEvent('person.changed', ({ userId }) => {
        const { detail } = view.store.getState();
        const isMember = detail?.members?.some((member) => member.userId === userId);
        if (isMember || getOtherPerson(detail)?.id === userId) void loadDetail(view);
      }),
    [view],
  );

  // Someone has changed the name, the photo or a setting of the group, or has joined or left.
  const metadataVersion = useListedVersion(view.chatId, 'metadataVersion');
  const groupStateVersion = useListedVersion(view.chatId, 'groupStateVersion');
  useEffect(() => {
    const { detail } = view.store.getState();
    if (!detail) return;
    const hasNewMembers = !detail.isChannel && (detail.groupStateVersion ?? 0) < groupStateVersion;
    if ((detail.metadataVersion ?? 0) < metadataVersion || hasNewMembers) void loadDetail(view);
  }, [view, metadataVersion, groupStateVersion]);

  const encryptedTitle = useChatState(({ detail }) =>
    detail?.type === 'group' ? detail.titleCiphertext : null,
  );
  useEffect(() => {
    if (!encryptedTitle) return view.store.setState({ groupTitle: null });
    let isCancelled = false;
    const stop = decryptOnChatKeysChange(view.chatId, () =>
      decryptGroupTitle(view.chatId, encryptedTitle).then(
        (groupTitle) => !isCancelled && view.store.setState({ groupTitle }),
        () => {}, // the plain title, or "Группа", is displayed instead
      ),
    );
    return () => {
      isCancelled = true;
      stop();
    };
  }, [view, encryptedTitle]);
}
