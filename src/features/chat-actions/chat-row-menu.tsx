import { useWindowDimensions } from 'react-native';
import { NotificationSettingsMenu } from '@/features/notifications/notification-settings-menu';
import type { LocalConversationRecord } from '@/storage/types';
import { useBlockedUsersStore } from '@/store/blocked-users-store';
import { useContactsStore } from '@/store/contacts-store';
import { isOwnChannel, useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { ActionMenu, type ActionMenuItem } from '@/ui/action-menu';
import {
  alertOnFailure,
  askForSecretPhrase,
  clearHistory,
  confirmDeleteDirect,
  leaveOrDeleteGroup,
  markChatRead,
  moveOutOfSecret,
  moveToSecret,
  shouldLeaveOnDelete,
  toggleBlock,
  toggleContact,
  unarchive,
} from './chat-actions';
import { formatScheduledMessagesWarning } from './leave-group';
import type { ChatRowMenu } from './use-chat-row-menu';

const ITEM_HEIGHT = 50;
const MENU_PADDING = 12;
const BOTTOM_MARGIN = 96;
const MIN_TOP = 48;

/** Places the menu at the touch, but high enough to fit on the screen. */
function getMenuTop(pageY: number, itemCount: number, windowHeight: number): number {
  const maxTop = windowHeight - (itemCount * ITEM_HEIGHT + MENU_PADDING) - BOTTOM_MARGIN;
  return Math.max(MIN_TOP, Math.min(pageY, maxTop));
}

type Folder = 'main' | 'archived' | 'secret';

/** The context menu of chat rows, with its dialogs. Render it last among the list's children. */
export function ChatRowMenuLayer({ menu, folder }: { menu: ChatRowMenu; folder: Folder }) {
  const { target, dialog, notificationsChat } = menu;
  return (
    <>
      {target ? <OpenMenu menu={menu} folder={folder} {...target} /> : null}
      {notificationsChat ? (
        <NotificationSettingsMenu
          muted={notificationsChat.muted}
          mutedUntil={notificationsChat.mutedUntil}
          schedule={notificationsChat}
          onClose={menu.closeNotifications}
          onChangeMute={menu.changeMute}
          onChangeSchedule={menu.changeSchedule}
        />
      ) : null}
      {dialog}
    </>
  );
}

interface OpenMenuProps {
  menu: ChatRowMenu;
  folder: Folder;
  chat: LocalConversationRecord;
  pageY: number;
}

function OpenMenu({ menu, folder, chat, pageY }: OpenMenuProps) {
  const { height } = useWindowDimensions();
  const items = useMenuItems(menu, folder, chat);
  return (
    <ActionMenu items={items} onClose={menu.close} topOffset={getMenuTop(pageY, items.length, height)} />
  );
}

function useMenuItems(menu: ChatRowMenu, folder: Folder, chat: LocalConversationRecord): ActionMenuItem[] {
  const { participantId, participantIsBot, isSaved, pinned } = chat;
  const isContact = useContactsStore(
    (state) => participantId !== null && participantId in state.contactsById,
  );
  const isBlocked = useBlockedUsersStore((state) => participantId !== null && state.ids.has(participantId));
  const hasSecretFolder = useHiddenChatsStore((state) => state.verifier !== null);
  const isSystem = chat.type === 'system';
  const isPerson = chat.type === 'direct' && participantId !== null;
  const list = useConversationListStore.getState();

  const items: (ActionMenuItem | false)[] = [
    {
      icon: 'check-circle',
      label: 'Отметить прочитанным',
      onPress: () => menu.closeThenRun(markChatRead),
    },
    {
      icon: 'bookmark',
      label: pinned ? 'Открепить чат' : 'Закрепить чат',
      keepsOpen: true,
      onPress: () => menu.runThenClose(({ conversationId }) => list.setPinned(conversationId, !pinned)),
    },
    !isSystem && {
      icon: chat.muted ? 'bell-off' : 'bell',
      label: 'Уведомления',
      onPress: () => menu.closeThenRun(menu.openNotifications),
    },
    isPerson &&
      !participantIsBot && {
        icon: isContact ? 'user-minus' : 'user-plus',
        label: isContact ? 'Удалить из контактов' : 'Добавить в контакты',
        onPress: () => menu.closeThenRun(toggleContact),
      },
    folder === 'main' &&
      !isSystem && {
        icon: 'archive',
        label: 'Архивировать чат',
        keepsOpen: true,
        onPress: () => menu.runThenClose(({ conversationId }) => list.archiveConversation(conversationId)),
      },
    folder === 'archived' && {
      icon: 'archive',
      label: 'Разархивировать чат',
      keepsOpen: true,
      onPress: () => menu.runThenClose(unarchive),
    },
    folder === 'main' &&
      !isSystem &&
      !isSaved && {
        icon: 'lock',
        label: 'В скрытые чаты',
        keepsOpen: true,
        onPress: () =>
          hasSecretFolder
            ? menu.runThenClose(moveToSecret)
            : menu.closeThenRun(() => void alertOnFailure(askForSecretPhrase(chat))),
      },
    folder === 'secret' && {
      icon: 'unlock',
      label: 'Убрать из скрытых',
      keepsOpen: true,
      onPress: () => menu.runThenClose(moveOutOfSecret),
    },
    // Hiding the user's own channel only archives it, so outside the main list it would stay where it is.
    (folder === 'main' || !isOwnChannel(chat)) && {
      icon: 'eye-off',
      label: 'Скрыть чат',
      keepsOpen: true,
      onPress: () => menu.runThenClose(({ conversationId }) => list.hideConversation(conversationId)),
    },
    isPerson &&
      !isSaved && {
        icon: isBlocked ? 'unlock' : 'slash',
        label: isBlocked ? 'Разблокировать' : 'Заблокировать',
        destructive: !isBlocked,
        onPress: () => menu.closeThenRun(toggleBlock),
      },
    isSystem && {
      icon: 'x-circle',
      label: 'Очистить историю',
      destructive: true,
      onPress: () => menu.closeThenRun(() => confirmClear(menu, chat)),
    },
    !isSystem &&
      !isSaved && {
        icon: 'trash-2',
        label: 'Удалить чат',
        destructive: true,
        onPress: () => menu.closeThenRun(() => confirmDelete(menu, chat)),
      },
  ];
  return items.filter((item) => item !== false); // the menu's position depends on the item count
}

function confirmClear(menu: ChatRowMenu, chat: LocalConversationRecord) {
  menu.ask({
    title: 'Очистить историю?',
    message: 'Уведомления будут удалены. Сам чат останется в списке.',
    confirmLabel: 'Очистить',
    destructive: true,
    dismissOnBackdrop: true,
    onConfirm: () => void alertOnFailure(clearHistory(chat)),
  });
}

function describeDeletion(chat: LocalConversationRecord): string {
  if (shouldLeaveOnDelete(chat)) return 'Вы выйдете из группы и перестанете получать её сообщения.';
  if (isOwnChannel(chat))
    return 'Посты исчезнут только у вас, а канал останется в архиве. Удалить его для всех можно в самом канале.';
  return 'Переписка исчезнет только у вас — у собеседника она останется. Чат появится снова, если кто-то из вас напишет.';
}

function confirmDelete(menu: ChatRowMenu, chat: LocalConversationRecord) {
  if (chat.type === 'direct') {
    confirmDeleteDirect(chat);
    return;
  }
  menu.ask({
    title: 'Удалить чат?',
    message: describeDeletion(chat) + formatScheduledMessagesWarning(chat.conversationId),
    confirmLabel: 'Удалить',
    destructive: true,
    dismissOnBackdrop: true,
    onConfirm: () => void leaveOrDeleteGroup(chat),
  });
}
