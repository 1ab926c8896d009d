import { createStore } from 'zustand/vanilla';
import { getPreparedConversationOpenDetail } from '@/messaging/open-chat';
import { getDecoyConversationDetail, isDecoyConversationId } from '@/session/decoy-data';
import { conversationDetailFromRecord } from '@/storage/conversations';
import { useConversationListStore } from '@/store/conversation-list-store';
import { type ChatView, type ChatViewState, EMPTY_PEOPLE } from '../contract';

export interface ChatViewInputs {
  chatId: string;
  embedded: boolean;
}

/** A view begins with what the device knows of the chat, so that its first frame is already the chat. */
export function createChatView({ chatId, embedded }: ChatViewInputs): ChatView {
  const store = createStore<ChatViewState>()(() => ({
    detail: localDetail(chatId),
    groupTitle: null,
    loadError: null,
    errorLine: null,
    people: EMPTY_PEOPLE,
    replyTarget: null,
    editTarget: null,
    menu: null,
    selectedIds: null,
    highlight: null,
    atLiveEnd: true,
    unreadAnchorKey: null,
    unreadBelow: 0,
  }));
  return {
    chatId,
    embedded,
    store,
    timeline: null,
    composer: null,
    context: () => {
      const { detail } = store.getState();
      return {
        conversationId: chatId,
        conversationType: detail?.type ?? 'direct',
        groupStateVersion: detail?.groupStateVersion ?? null,
        peerUserId: detail?.participant?.id ?? null,
      };
    },
  };
}

function localDetail(chatId: string) {
  if (isDecoyConversationId(chatId)) return getDecoyConversationDetail(chatId);
  const prepared = getPreparedConversationOpenDetail(chatId);
  if (prepared) return prepared;
  const record = useConversationListStore
    .getState()
    .conversations.find((conversation) => conversation.conversationId === chatId);
  return record ? conversationDetailFromRecord(record, []) : null;
}
