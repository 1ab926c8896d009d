import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { ChatAssistantMenu } from '@/features/bots/assistants/chat-assistant-menu';
import { AutoDeleteMenu } from '@/features/chat-actions/auto-delete-menu';
import { NotificationSettingsMenu } from '@/features/notifications/notification-settings-menu';
import { isScheduleEnabled } from '@/model/quiet-time';
import type { ConversationDetail } from '@/model/types/chats';
import { CHAT_CHROME_HEADER_HEIGHT } from '@/ui/wide-layout';
import { useChatState, useChatView } from '../chat-view';
import { ChatHeaderMenu } from './chat-header-menu';
import { applyMute, applyNotificationSchedule } from './mute';

type MenuPage = 'actions' | 'notifications' | 'auto-delete' | 'assistant';

/** The menu of the open chat, with its submenus. Displayed over the chat as its sheet. */
export function ChatMenu({ initialPage }: { initialPage: MenuPage }) {
  const view = useChatView();
  const detail = useChatState((state) => state.detail);
  const top = useSafeAreaInsets().top;
  const [page, setPage] = useState(initialPage);
  if (!detail) return null;

  const topOffset = top + CHAT_CHROME_HEADER_HEIGHT;
  const close = () => view.store.setState({ sheet: null });
  return (
    <View style={styles.layer}>
      {page === 'actions' ? (
        <ChatHeaderMenu
          detail={detail}
          topOffset={topOffset}
          onNotifications={() => setPage('notifications')}
          onAutoDelete={() => setPage('auto-delete')}
          onAssistant={() => setPage('assistant')}
          onClose={close}
        />
      ) : null}
      {page === 'notifications' ? (
        <NotificationSettingsMenu
          muted={detail.muted ?? false}
          mutedUntil={detail.mutedUntil ?? null}
          schedule={isScheduleEnabled(detail) ? detail : null}
          scopeLabel={getScopeLabel(detail)}
          onClose={close}
          onChangeMute={(muted, until) => void applyMute(view, muted, until)}
          onChangeSchedule={(schedule) => void applyNotificationSchedule(view, schedule)}
        />
      ) : null}
      {page === 'auto-delete' ? (
        <AutoDeleteMenu
          conversationId={view.chatId}
          current={detail.autoDeleteSeconds ?? null}
          topOffset={topOffset}
          onBack={() => setPage('actions')}
          onClose={close}
          onChanged={(autoDeleteSeconds) =>
            view.store.setState((state) => ({
              detail: state.detail && { ...state.detail, autoDeleteSeconds },
            }))
          }
        />
      ) : null}
      {page === 'assistant' ? (
        <ChatAssistantMenu
          chat={{ conversationId: view.chatId, spaceId: detail.spaceId ?? null }}
          onClose={close}
        />
      ) : null}
    </View>
  );
}

function getScopeLabel({ type, isChannel }: ConversationDetail): string | undefined {
  if (type !== 'group') return undefined;
  return isChannel ? 'канала' : 'группы';
}

const styles = StyleSheet.create({ layer: { ...StyleSheet.absoluteFill, zIndex: 30 } });
