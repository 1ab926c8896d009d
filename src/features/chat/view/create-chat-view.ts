import { createStore } from 'zustand/vanilla';
import { getPreparedConversationOpenDetail } from '@/features/navigation/open-chat';
import { contextOfDetail } from '@/messaging/chat-context';
import { conversationDetailFromRecord } from '@/storage/conversation-detail';
import { useConversationListStore } from '@/store/conversation-list-store';
import { createStaleResponseGuard } from '@/tools/stale-response-guard';
import type { ChatView, ChatViewState } from '../chat-view';
import { getLastComposerHeight } from '../composer/composer-height';
import { getComposerState, isSameComposerState, saveComposerState } from '../composer/composer-state';
import { getInitialPeople } from '../people/use-chat-people';
import { createSearch } from '../search/open-search';

export interface ChatViewInputs {
  chatId: string;
  embedded: boolean;
  startInSearch?: boolean;
}

/** Creates a view with the chat's local data, so that the first frame already displays it. */
export function createChatView({ chatId, embedded, startInSearch }: ChatViewInputs): ChatView {
  const detail = getLocalDetail(chatId);
  const store = createStore<ChatViewState>()(() => ({
    detail,
    groupTitle: findListedChat(chatId)?.decryptedTitle ?? null,
    loadError: null,
    errorLine: null,
    people: getInitialPeople(detail),
    isOpened: false,
    isLeaving: false,
    discussionParent: null,
    ...getComposerState(chatId),
    isRecording: false,
    discardRequest: null,
    emojiPanelOpen: false,
    composerHeight: getLastComposerHeight(),
    panelHeight: 0,
    sheet: null,
    search: startInSearch ? createSearch() : null,
    replyOriginals: {},
    menu: null,
    selectedIds: null,
    highlight: null,
    pendingJumpTarget: null,
    isLocatingMessage: false,
    openBotThread: null,
    isBotThreadPanelOpen: false,
    isScrolling: false,
    lastShown: null,
    atLiveEnd: null,
    unreadAnchorKey: null,
    unreadBelow: 0,
    unreadInChat: 0,
  }));
  const view: ChatView = {
    chatId,
    draftKey: chatId,
    embedded,
    store,
    detailGuard: createStaleResponseGuard(),
    timeline: null,
    composer: null,
    context: () => contextOfDetail(store.getState().detail ?? { id: chatId, type: 'direct' }),
  };
  store.subscribe((state, previous) => {
    // Only after a change: any other late update would restore the replies and files of a deleted chat.
    if (!isSameComposerState(state, previous)) saveComposerState(view.draftKey, state);
  });
  return view;
}

const findListedChat = (chatId: string) =>
  useConversationListStore
    .getState()
    .conversations.find((conversation) => conversation.conversationId === chatId);

function getLocalDetail(chatId: string) {
  const prepared = getPreparedConversationOpenDetail(chatId);
  if (prepared) return prepared;
  const record = findListedChat(chatId);
  return record ? conversationDetailFromRecord(record, []) : null;
}
