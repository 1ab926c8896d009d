import { createStore } from 'zustand/vanilla';
import { perWorld } from '@/core/account-store';
import { getPreparedConversationOpenDetail } from '@/features/navigation/open-chat';
import { contextOfDetail } from '@/messaging/chat-context';
import { conversationDetailFromRecord } from '@/storage/conversation-detail';
import { useConversationListStore } from '@/store/conversation-list-store';
import { lastComposerHeight } from '../composer/composer-height';
import { keepUnfinished, unfinishedIn } from '../composer/unfinished';
import type { ChatView, ChatViewState } from '../contract';
import { newSearch } from '../search/open-search';
import { peopleAtHand } from './use-chat-people';

export interface ChatViewInputs {
  chatId: string;
  embedded: boolean;
  startInSearch?: boolean;
}

/** Longer than the screens of another layout take to be there. */
const HAND_OVER_MS = 2000;

const NOWHERE = { atLiveEnd: null, unreadAnchorKey: null, unreadBelow: 0 };

const lastShown = perWorld(() => ({ view: null as ChatView | null, endedAt: 0 }));

/** A window that changes its width shows the chat in another view: the reader stays where he is. */
function readerIn({ chatId, embedded }: ChatViewInputs): typeof NOWHERE | ChatViewState {
  const { view, endedAt } = lastShown();
  const goesOn = view?.chatId === chatId && view.embedded !== embedded;
  return goesOn && Date.now() - endedAt < HAND_OVER_MS ? view.store.getState() : NOWHERE;
}

export function endChatView(view: ChatView) {
  Object.assign(lastShown(), { view, endedAt: Date.now() });
}

/** A view begins with what the device knows of the chat, so that its first frame is already the chat. */
export function createChatView({ chatId, embedded, startInSearch }: ChatViewInputs): ChatView {
  const detail = localDetail(chatId);
  const { atLiveEnd, unreadAnchorKey, unreadBelow } = readerIn({ chatId, embedded });
  const store = createStore<ChatViewState>()(() => ({
    detail,
    groupTitle: null,
    loadError: null,
    errorLine: null,
    people: peopleAtHand(detail),
    isOpened: false,
    isLeaving: false,
    discussionParent: null,
    ...unfinishedIn(chatId),
    isRecording: false,
    discardRequest: null,
    emojiPanelOpen: false,
    composerHeight: lastComposerHeight(),
    panelHeight: 0,
    sheet: null,
    search: startInSearch ? newSearch() : null,
    answeredRows: {},
    menu: null,
    selectedIds: null,
    highlight: null,
    topicTarget: null,
    openBotThread: null,
    botThreadsOpen: false,
    isMoving: false,
    atLiveEnd,
    unreadAnchorKey,
    unreadBelow,
  }));
  const view: ChatView = {
    chatId,
    place: chatId,
    embedded,
    store,
    timeline: null,
    composer: null,
    context: () => contextOfDetail(store.getState().detail ?? { id: chatId, type: 'direct' }),
  };
  store.subscribe((state) => keepUnfinished(view.place, state));
  return view;
}

const listedChat = (chatId: string) =>
  useConversationListStore
    .getState()
    .conversations.find((conversation) => conversation.conversationId === chatId);

function localDetail(chatId: string) {
  const prepared = getPreparedConversationOpenDetail(chatId);
  if (prepared) return prepared;
  const record = listedChat(chatId);
  return record ? conversationDetailFromRecord(record, []) : null;
}
