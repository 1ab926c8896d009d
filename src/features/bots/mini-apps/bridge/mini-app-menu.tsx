import { closeMiniApp } from '@/features/mini-app-launch/close-mini-app';
import { delegateToMainWindow, isMiniAppWindow } from '@/features/mini-app-launch/desktop-windows';
import { canAddMiniAppToHomeScreen } from '@/features/mini-app-launch/home-screen';
import { openPage, openTerms } from '@/features/mini-app-launch/web-pages';
import { openOrDraftDirectChat } from '@/features/navigation/open-chat';
import { confirmBlockUser, unblockUserWithToast } from '@/features/people/block-actions';
import { spaceIdOf } from '@/model/spaces';
import type { MiniAppSession } from '@/model/types/bots';
import { useIsBlocked } from '@/store/blocked-users-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { type MiniAppUi, useMiniAppStore } from '@/store/mini-app-store';
import { useSpacesStore } from '@/store/spaces-store';
import { ActionMenu, type ActionMenuItem } from '@/ui/action-menu';
import { confirmClearHistory, pinToHomeScreen } from './client-actions';

interface MiniAppMenuProps {
  session: MiniAppSession;
  ui: MiniAppUi;
  topOffset: number;
  rightOffset: number;
  onClose(): void;
  /** Sends an event to the page. */
  send(eventType: string): void;
}

export function MiniAppMenu({ session, ui, topOffset, rightOffset, onClose, send }: MiniAppMenuProps) {
  const { sessionId, botUserId, botName, privacyPolicyUrl } = session;
  const isSeparateWindow = isMiniAppWindow();
  const isBlocked = useIsBlocked(isSeparateWindow ? null : botUserId);
  const chatId = useBotChatId(botUserId);
  const bot = { id: botUserId, isBot: true };

  const items: (ActionMenuItem | false)[] = [
    { icon: 'message-circle', label: 'Открыть чат с ботом', onPress: () => openBotChat(botUserId) },
    {
      icon: 'refresh-cw',
      label: 'Обновить страницу',
      onPress: () => useMiniAppStore.getState().reload(sessionId),
    },
    { icon: 'file-text', label: 'Условия использования', onPress: openTerms },
    canAddMiniAppToHomeScreen() && {
      icon: 'smartphone',
      label: 'Добавить на главный экран',
      onPress: () => void pinToHomeScreen(session),
    },
    ui.settingsButtonVisible && {
      icon: 'settings',
      label: 'Настройки',
      onPress: () => send('settings_button_pressed'),
    },
    !isSeparateWindow &&
      chatId !== null && {
        icon: 'trash-2',
        label: 'Очистить историю',
        onPress: () => confirmClearHistory(chatId),
      },
    !isSeparateWindow && {
      icon: 'slash',
      label: isBlocked ? 'Разблокировать' : 'Заблокировать',
      destructive: true,
      onPress: () => (isBlocked ? void unblockUserWithToast(bot, botName) : confirmBlockUser(bot, botName)),
    },
    privacyPolicyUrl !== null && {
      icon: 'shield',
      label: 'Политика конфиденциальности',
      onPress: () => openPage(privacyPolicyUrl),
    },
    { icon: 'x', label: 'Закрыть', destructive: true, onPress: () => void closeMiniApp(sessionId) },
  ];
  return (
    <ActionMenu
      title={botName}
      items={items}
      onClose={onClose}
      topOffset={topOffset}
      rightOffset={rightOffset}
    />
  );
}

function openBotChat(botUserId: string) {
  if (isMiniAppWindow()) return void delegateToMainWindow('openBotChat', { botUserId });
  useMiniAppStore.getState().minimize();
  openOrDraftDirectChat(botUserId).catch(() => {}); // it reports failures itself
}

/** Returns the id of the direct chat with the bot, preferably the one in the active space. */
function useBotChatId(botUserId: string): string | null {
  const activeSpaceId = useSpacesStore((state) => state.activeSpaceId);
  return useConversationListStore(({ conversations }) => {
    const chats = conversations.filter(
      ({ type, participantId }) => type === 'direct' && participantId === botUserId,
    );
    const chatInActiveSpace = chats.find((chat) => spaceIdOf(chat) === activeSpaceId);
    return (chatInActiveSpace ?? chats[0])?.conversationId ?? null;
  });
}
