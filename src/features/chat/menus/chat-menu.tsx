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

type Part = 'actions' | 'notifications' | 'auto-delete' | 'assistant';

/** The menu of the open chat, with its submenus. Displayed over the chat as its sheet. */
export function ChatMenu({ startAt }: { startAt: Part }) {
  const view = useChatView();
  const detail = useChatState((state) => state.detail);
  const top = useSafeAreaInsets().top;
  const [part, setPart] = useState(startAt);
  if (!detail) return null;

  const topOffset = top + CHAT_CHROME_HEADER_HEIGHT;
  const close = () => view.store.setState({ sheet: null });
  return (
    <View style={styles.layer}>
      {part === 'actions' ? (
        <ChatHeaderMenu
          detail={detail}
          topOffset={topOffset}
          onNotifications={() => setPart('notifications')}
          onAutoDelete={() => setPart('auto-delete')}
          onAssistant={() => setPart('assistant')}
          onClose={close}
        />
      ) : null}
      {part === 'notifications' ? (
        <NotificationSettingsMenu
          muted={detail.muted ?? false}
          mutedUntil={detail.mutedUntil ?? null}
          schedule={isScheduleEnabled(detail) ? detail : null}
          scopeLabel={scopeOf(detail)}
          onClose={close}
          onChangeMute={(muted, until) => void applyMute(view, muted, until)}
          onChangeSchedule={(schedule) => void applyNotificationSchedule(view, schedule)}
        />
      ) : null}
      {part === 'auto-delete' ? (
        <AutoDeleteMenu
          conversationId={view.chatId}
          current={detail.autoDeleteSeconds ?? null}
          topOffset={topOffset}
          onBack={() => setPart('actions')}
          onClose={close}
          onChanged={(autoDeleteSeconds) =>
            view.store.setState((state) => ({
              detail: state.detail && { ...state.detail, autoDeleteSeconds },
            }))
          }
        />
      ) : null}
      {part === 'assistant' ? (
        <ChatAssistantMenu
          chat={{ conversationId: view.chatId, spaceId: detail.spaceId ?? null }}
          onClose={close}
        />
      ) : null}
    </View>
  );
}

function scopeOf({ type, isChannel }: ConversationDetail): string | undefined {
  if (type !== 'group') return undefined;
  return isChannel ? 'канала' : 'группы';
}

const styles = StyleSheet.create({ layer: { ...StyleSheet.absoluteFill, zIndex: 30 } });
