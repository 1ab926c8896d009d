import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import type { ChatRouteParams } from '@/messaging/types';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useMessageStore } from '@/store/message-store';
import { ConnectionBanner } from '@/ui/connection-banner';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { ChatWallpaper } from '@/ui/theme/wallpaper';
import { BottomSlot } from '../bars/bottom-slot';
import { ChatViewContext, useChatState, useChatView } from '../contract';
import { HeaderBlock } from '../header/header-block';
import { MessageMenuLayer } from '../message-menu/message-menu-layer';
import { Timeline } from '../timeline/timeline';
import { createChatView } from './create-chat-view';
import type { ChatOrigin } from './leave-chat';
import { useChatDetail } from './use-chat-detail';
import { useChatFocus } from './use-chat-focus';
import { useChatPeople } from './use-chat-people';
import { useHardwareBack } from './use-hardware-back';
import { useHiddenChatGuard } from './use-hidden-chat-guard';

interface ConversationMessageViewProps {
  chatId: string;
  targetMessageId?: string;
  embedded?: boolean;
  startInSearch?: boolean;
  /** The timeline stands where it should: the screen can slide in. */
  onInitialPositionReady?(): void;
}

/** One chat: the whole screen on a phone, the right pane of a wide window. */
export function ConversationMessageView(props: ConversationMessageViewProps) {
  const { chatId, embedded = false } = props;
  const [view] = useState(() => createChatView({ chatId, embedded }));
  return (
    <ChatViewContext value={view}>
      <ShownChat {...props} />
    </ChatViewContext>
  );
}

function ShownChat({
  chatId,
  targetMessageId,
  embedded,
  onInitialPositionReady,
}: ConversationMessageViewProps) {
  const styles = useStyles();
  const params = useLocalSearchParams<ChatRouteParams>();
  const [unreadCount] = useState(() =>
    initialUnreadCount(chatId, embedded ? undefined : params.initialUnreadCount),
  );
  const origin: ChatOrigin = {
    fromPush: !embedded && Boolean(params.fromPush),
    fromFeed: params.from === 'feed',
  };
  // A chat opened from a notification with unread messages opens at the first of them.
  const target = origin.fromPush && unreadCount > 0 ? undefined : targetMessageId;

  useChatDetail();
  useChatFocus(target ? 0 : unreadCount);
  useChatPeople();
  useHardwareBack(origin);
  useHiddenChatGuard();

  return (
    <View style={styles.view}>
      <ChatWallpaper />
      <HeaderBlock origin={origin} />
      <ConnectionBanner />
      <ChatBody
        target={target}
        jumpAt={embedded ? undefined : params.jumpAt}
        unreadCount={unreadCount}
        onPositioned={onInitialPositionReady}
      />
      <MessageMenuLayer />
    </View>
  );
}

interface ChatBodyProps {
  target?: string;
  jumpAt?: string;
  unreadCount: number;
  onPositioned?(): void;
}

function ChatBody({ target, jumpAt, unreadCount, onPositioned }: ChatBodyProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { chatId } = useChatView();
  const loadError = useChatState((state) => state.loadError);
  const hasDetail = useChatState((state) => state.detail !== null);
  const hasTimeline = useMessageStore((state) => state.byConversation[chatId] !== undefined);

  if (loadError) {
    return (
      <View style={styles.centre}>
        <Text style={styles.error}>{loadError}</Text>
      </View>
    );
  }
  if (!hasDetail || !hasTimeline) {
    return (
      <View style={styles.centre}>
        <ActivityIndicator color={colors.accent} />
      </View>
    );
  }
  return (
    <>
      <Timeline target={target} jumpAt={jumpAt} unreadCount={unreadCount} onPositioned={onPositioned} />
      <ErrorLine />
      <BottomSlot />
    </>
  );
}

/** What went wrong with the last action. */
function ErrorLine() {
  const styles = useStyles();
  const text = useChatState((state) => state.errorLine);
  if (!text) return null;
  return (
    <Text style={styles.errorLine} accessibilityRole="alert">
      {text}
    </Text>
  );
}

function initialUnreadCount(chatId: string, fromRoute: string | undefined): number {
  if (fromRoute && /^\d+$/.test(fromRoute)) return Number(fromRoute);
  const record = useConversationListStore
    .getState()
    .conversations.find((conversation) => conversation.conversationId === chatId);
  return record?.unreadCount ?? 0;
}

const useStyles = makeStyles((colors) => ({
  view: { flex: 1, overflow: 'hidden', backgroundColor: colors.chatBackground },
  centre: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  error: { color: colors.text, fontSize: 15, textAlign: 'center' },
  errorLine: { paddingVertical: 4, color: colors.danger, fontSize: 12, textAlign: 'center' },
}));
