import { isAssistantEligible } from '@/features/bots/assistants/assistant-chats';
import { useChatAssistantLabel } from '@/features/bots/assistants/chat-assistant-menu';
import { confirmDeleteDirect, toggleContact } from '@/features/chat-actions/chat-actions';
import { confirmBlockUser, unblockUserWithToast } from '@/features/people/block-actions';
import { openReportSheet } from '@/features/people/report-store';
import type { ConversationDetail } from '@/model/types/chats';
import type { UserSummary } from '@/model/types/people';
import { useIsBlocked } from '@/store/blocked-users-store';
import { useContactsStore } from '@/store/contacts-store';
import { ActionMenu, type ActionMenuItem } from '@/ui/action-menu';
import { returnToListIfStillOpen } from '../actions/leave-chat';
import { isCallable, placeCall } from '../actions/place-call';
import { type ChatView, useChatState, useChatView } from '../chat-view';
import { openChatSearch } from '../search/open-search';
import {
  confirmArchiveChat,
  confirmClearHistory,
  confirmDeleteGroupChat,
  confirmHideChat,
  confirmLeaveChat,
} from './chat-confirmations';
import { useTopicMenuItems } from './use-topic-menu-items';

interface ChatHeaderMenuProps {
  detail: ConversationDetail;
  topOffset: number;
  onNotifications(): void;
  onAutoDelete(): void;
  onAssistant(): void;
  onClose(): void;
}

export function ChatHeaderMenu(props: ChatHeaderMenuProps) {
  const { detail, topOffset, onNotifications, onAutoDelete, onAssistant, onClose } = props;
  const view = useChatView();
  const personItems = usePersonItems(view, detail);
  const assistantLabel = useChatAssistantLabel({
    conversationId: detail.id,
    spaceId: detail.spaceId ?? null,
  });
  const items: (ActionMenuItem | false)[] = [
    ...useTopicMenuItems(),
    { icon: 'search', label: 'Поиск', onPress: () => openChatSearch(view) },
    isCallable(detail) && {
      icon: 'video',
      label: 'Видеозвонок',
      onPress: () => placeCall(view, 'VIDEO'),
    },
    // Comments belong to everyone who sees their post, so no one has personal settings there.
    !detail.isDiscussionThread && {
      icon: detail.muted ? 'bell-off' : 'bell',
      label: 'Уведомления',
      keepsOpen: true,
      onPress: onNotifications,
    },
    canSetAutoDelete(detail) && {
      icon: 'watch',
      label: 'Автоудаление',
      keepsOpen: true,
      onPress: onAutoDelete,
    },
    canHaveAssistant(detail) && {
      icon: 'cpu',
      id: 'assistant',
      label: assistantLabel,
      keepsOpen: true,
      onPress: onAssistant,
    },
    ...(personItems ?? getGroupItems(view, detail)),
  ];
  return <ActionMenu items={items} onClose={onClose} topOffset={topOffset} rightOffset={12} />;
}

const isOwnerOrAdmin = ({ myRole }: ConversationDetail) => myRole === 'OWNER' || myRole === 'ADMIN';

const canSetAutoDelete = (detail: ConversationDetail) =>
  detail.type === 'direct' || (!detail.isChannel && !detail.isDiscussionThread && isOwnerOrAdmin(detail));

const canHaveAssistant = ({ type, isChannel, isDiscussionThread, participant }: ConversationDetail) =>
  !isDiscussionThread &&
  isAssistantEligible({ type, isChannel: isChannel ?? false, participantIsBot: participant?.isBot });

/** Returns null outside direct chats. */
function usePersonItems(view: ChatView, detail: ConversationDetail): ActionMenuItem[] | null {
  const person = detail.type === 'direct' ? detail.participant : null;
  const isBlocked = useIsBlocked(person?.id);
  const isContact = useContactsStore(({ contactsById }) => person != null && person.id in contactsById);
  const name = useChatState(({ people }) => person && people.names[person.id]) || 'пользователя';
  if (!person) return null;
  const contactItem: ActionMenuItem = {
    icon: isContact ? 'user-minus' : 'user-plus',
    label: isContact ? 'Удалить из контактов' : 'Добавить в контакты',
    onPress: () => toggleContact({ participantId: person.id }),
  };
  return [
    ...(person.isBot ? [] : [contactItem]),
    { icon: 'x-circle', label: 'Очистить историю', onPress: () => confirmClearHistory(view) },
    { icon: 'archive', label: 'Архивировать чат', onPress: () => confirmArchiveChat(view) },
    { icon: 'eye-off', label: 'Скрыть чат', onPress: () => confirmHideChat(view) },
    {
      icon: 'alert-circle',
      label: 'Пожаловаться',
      onPress: () =>
        openReportSheet(person.isBot ? 'bot' : 'user', {
          targetUserId: person.id,
          conversationId: detail.id,
        }),
    },
    isBlocked
      ? { icon: 'unlock', label: 'Разблокировать', onPress: () => void unblockUserWithToast(person, name) }
      : {
          icon: 'slash',
          label: 'Заблокировать',
          destructive: true,
          onPress: () => confirmBlockUser(person, name),
        },
    {
      icon: 'trash-2',
      label: 'Удалить чат',
      destructive: true,
      onPress: () => confirmDeleteDirectChat(view, person),
    },
  ];
}

function confirmDeleteDirectChat(view: ChatView, person: UserSummary) {
  const chat = {
    conversationId: view.chatId,
    participantId: person.id,
    participantIsBot: person.isBot ?? false,
    participantDisplayName: person.displayName ?? null,
    participantUsername: person.username ?? null,
  };
  confirmDeleteDirect(chat, () => returnToListIfStillOpen(view));
}

function getGroupItems(view: ChatView, detail: ConversationDetail): ActionMenuItem[] {
  const { id: conversationId, isChannel, isDiscussionThread, myRole } = detail;
  const chatNoun = isChannel ? 'канал' : 'чат';
  const reportItem: ActionMenuItem = {
    icon: 'alert-circle',
    label: 'Пожаловаться',
    onPress: () => openReportSheet(isChannel ? 'channel' : 'group', { conversationId }),
  };
  const deleteItem: ActionMenuItem = {
    icon: 'trash-2',
    label: `Удалить ${chatNoun}`,
    destructive: true,
    onPress: () => confirmDeleteGroupChat(view, detail),
  };
  const isOwner = myRole === 'OWNER';
  if (isDiscussionThread) return isOwner ? [] : [reportItem];
  return [
    { icon: 'archive', label: `Архивировать ${chatNoun}`, onPress: () => confirmArchiveChat(view) },
    { icon: 'eye-off', label: `Скрыть ${chatNoun}`, onPress: () => confirmHideChat(view) },
    ...(isOwner ? [] : [reportItem]),
    {
      icon: 'log-out',
      label: isChannel ? 'Выйти из канала' : 'Выйти из группы',
      destructive: true,
      onPress: () => confirmLeaveChat(view, detail),
    },
    ...(isOwner ? [deleteItem] : []),
  ];
}
