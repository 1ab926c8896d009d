import Feather from '@expo/vector-icons/Feather';
import { useEffect } from 'react';
import { Keyboard, Pressable } from 'react-native';
import type { ConversationDetail } from '@/model/types/chats';
import { hitArea } from '@/ui/hit-area';
import { lazyComponent } from '@/ui/lazy-component';
import { useTheme } from '@/ui/theme/use-theme';
import { type ChatView, useChatState, useChatView } from '../chat-view';

const ChatMenu = lazyComponent(() => import('../menus/chat-menu').then((file) => file.ChatMenu));

/** Notices can only be muted. Saved messages have no menu: they can be neither left nor muted. */
function getMenuKind(detail: ConversationDetail | null): 'actions' | 'notifications' | null {
  if (!detail || detail.isSaved) return null;
  if (detail.type === 'system') return 'notifications';
  return detail.type === 'group' || detail.participant ? 'actions' : null;
}

export function openChatMenu({ store }: ChatView) {
  const menu = getMenuKind(store.getState().detail);
  Keyboard.dismiss();
  if (menu) store.setState({ sheet: <ChatMenu initialPage={menu} /> });
}

export function MenuButton() {
  const { colors } = useTheme();
  const view = useChatView();
  const menu = useChatState(({ detail }) => getMenuKind(detail));
  const isMuted = useChatState(({ detail }) => detail?.muted ?? false);
  useEffect(() => void ChatMenu.fetch(), []);
  if (!menu) return null;

  const isBell = menu === 'notifications';
  const bellLabel = isMuted ? 'Включить уведомления' : 'Отключить уведомления';
  return (
    <Pressable
      {...hitArea(10)}
      accessibilityRole="button"
      accessibilityLabel={isBell ? bellLabel : 'Меню чата'}
      onPress={() => openChatMenu(view)}
    >
      {isBell ? (
        <Feather
          name={isMuted ? 'bell-off' : 'bell'}
          size={22}
          color={isMuted ? colors.textSecondary : colors.accent}
        />
      ) : (
        <Feather name="more-vertical" size={22} color={colors.text} />
      )}
    </Pressable>
  );
}
