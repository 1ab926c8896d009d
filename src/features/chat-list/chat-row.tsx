import Feather from '@expo/vector-icons/Feather';
import { memo, type ReactNode, useEffect } from 'react';
import { type GestureResponderEvent, PixelRatio, Pressable, Text, View } from 'react-native';
import { useToday } from '@/core/clock';
import { TypingDots } from '@/features/chat/header/typing-dots';
import { hasRead } from '@/features/chat/rows/receipt';
import { useFileDrop } from '@/features/chat/view/use-file-drop';
import { canWriteTo } from '@/features/groups/channel-rights';
import { prepareChatScreen } from '@/features/navigation/open-chat';
import { contextOfRecord } from '@/messaging/chat-context';
import {
  chatName,
  isBeingSent,
  optimisticPreviewText,
  participantOf,
  previewText,
} from '@/messaging/chat-texts';
import { autoDeleteBadgeLabel } from '@/model/auto-delete-labels';
import { previewOf } from '@/model/graphemes';
import { stripMarkup } from '@/model/markup';
import { getAvatarColor, resolveAvatarUri } from '@/model/people';
import { formatConversationListTime } from '@/model/times';
import type { LocalConversationRecord } from '@/storage/types';
import { useAuthStore } from '@/store/auth-store';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { newestDraftIn, useDraftStore } from '@/store/draft-store';
import { useGroupMemberNamesStore } from '@/store/group-member-names-store';
import { useMessageStore, useUnseenCounts } from '@/store/message-store';
import { usePresenceFor } from '@/store/presence-store';
import { useTypingUsersFor } from '@/store/typing-store';
import { Avatar, CHAT_LIST_AVATAR_SIZE } from '@/ui/avatar';
import { CountBadge } from '@/ui/count-badge';
import { ErrorBoundary } from '@/ui/error-boundary';
import { hapticLongPress } from '@/ui/haptics';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { PendingClock } from '@/ui/pending-clock';
import { pressStartProps, rightClick } from '@/ui/pointer';
import { SpaceMark } from '@/ui/space-mark';
import { suppressClickAfterPress } from '@/ui/suppress-click';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { BotAppButton } from './bot-app-button';
import { CallPreview } from './call-preview';
import { sendDroppedFiles } from './sharing/dropped-files';
import { useTopicsLine } from './topics-line';

const LONG_PRESS_MS = 350;
const ROW_PADDING = 9;
const NAME_LINE_HEIGHT = 21;
export const PREVIEW_LINES = 2;
export const PREVIEW_LINE_HEIGHT = 19;
export const SEPARATOR_HEIGHT = 1;

/** Every row has the same height, regardless of its content. It grows with the system font scale. */
const rowHeight = () =>
  2 * ROW_PADDING +
  Math.ceil((NAME_LINE_HEIGHT + PREVIEW_LINES * PREVIEW_LINE_HEIGHT) * PixelRatio.getFontScale());

/**
 * Creates the `getItemLayout` of a chat list whose first row is `top` pixels down. Without it the list
 * estimates the positions of moved rows, and may render all of them.
 */
export const createGetItemLayout = (top: number) => {
  const length = rowHeight() + SEPARATOR_HEIGHT;
  return (_chats: unknown, index: number) => ({ length, offset: top + length * index, index });
};

/** A message found by search, displayed instead of the chat's last message. */
export interface ChatRowSearchHit {
  snippet: string;
  /** Offset of the match in the snippet. */
  matchStart: number;
  matchLength: number;
  at: string;
}

interface ChatListItemProps {
  conversation: LocalConversationRecord;
  onPress(chat: LocalConversationRecord): void;
  /** `pageY` is the vertical position of the menu on the page. */
  onLongPress?: (chat: LocalConversationRecord, pageY: number) => void;
  selected?: boolean;
  /** Sends files dropped on the row. */
  acceptFileDrop?: boolean;
  /** Checked in a multi-select list. */
  checked?: boolean;
  searchHit?: ChatRowSearchHit;
  /** Displayed instead of the last message. */
  subtitleOverride?: string | null;
  avatarSize?: number;
  /** Marks the avatar with this space; null is the global one. */
  spaceId?: string | null;
}

/** A row of a chat list. Pass stable handlers, so that it re-renders only when its content changes. */
export const ChatListItem = memo(function ChatListItem(props: ChatListItemProps) {
  return (
    <ErrorBoundary resetKey={props.conversation} text="Не удалось показать чат">
      <Row {...props} />
    </ErrorBoundary>
  );
});

function Row(props: ChatListItemProps) {
  const { conversation: chat, onPress, onLongPress, checked } = props;
  const selected = props.selected || checked;
  const opensChat = checked === undefined;
  const styles = useStyles();
  const acceptsFiles = props.acceptFileDrop && canWriteTo(chat);
  const { ref, isDragOver } = useFileDrop(
    acceptsFiles ? (files) => void sendDroppedFiles(contextOfRecord(chat), files) : null,
  );
  const openMenu = onLongPress && ((pageY: number) => onLongPress(chat, pageY));
  return (
    <Pressable
      ref={ref}
      id={`chat-row-${chat.conversationId}`}
      style={({ pressed }) => [
        styles.row,
        { height: rowHeight() },
        (pressed || selected || isDragOver) && styles.highlighted,
      ]}
      {...(opensChat && pressStartProps(() => prepareChatScreen(chat.conversationId)))}
      onPress={() => onPress(chat)}
      delayLongPress={LONG_PRESS_MS}
      onLongPress={
        openMenu &&
        (({ nativeEvent }: GestureResponderEvent) => {
          suppressClickAfterPress(); // a menu item appears under the finger
          hapticLongPress();
          openMenu(nativeEvent.pageY);
        })
      }
      accessibilityRole="button"
      accessibilityState={{ selected }}
      aria-current={selected}
      {...rightClick(openMenu && (({ pageY }) => openMenu(pageY)))}
    >
      <ChatAvatar {...props} />
      <View style={styles.texts}>
        <TopLine {...props} />
        <View style={styles.bottomLine}>
          <View style={styles.preview}>
            <Preview {...props} />
          </View>
          {props.searchHit ? null : <Badges chat={chat} />}
          {chat.participantIsBot && !props.searchHit ? <AppButton chat={chat} /> : null}
        </View>
      </View>
    </Pressable>
  );
}

function AppButton({ chat }: { chat: LocalConversationRecord }) {
  const bot = participantOf(chat);
  return bot ? (
    <BotAppButton botUserId={bot.id} chatId={chat.conversationId} botAvatarUri={resolveAvatarUri(bot)} />
  ) : null;
}

const useAlias = (userId: string | null) =>
  useContactsStore((state) => (userId ? state.contactsById[userId]?.displayAlias : null));

function ChatAvatar(props: ChatListItemProps) {
  const { conversation: chat, avatarSize = CHAT_LIST_AVATAR_SIZE, spaceId, checked } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const person = participantOf(chat);
  const photo = useContactsStore((state) => (person ? state.contactsById[person.id]?.customPhotoUri : null));
  const presence = usePresenceFor(person ?? { id: chat.conversationId });
  const isBuiltIn = chat.type === 'system' || chat.isSaved;
  return (
    <View>
      <Avatar
        name={chatName(chat, useAlias(chat.participantId))}
        size={avatarSize}
        color={isBuiltIn ? colors.notificationIcon : getAvatarColor(person?.id ?? chat.conversationId)}
        icon={chat.type === 'system' ? 'bell' : chat.isSaved ? 'bookmark' : undefined}
        uri={person ? resolveAvatarUri(person, photo) : chat.type === 'group' ? chat.avatarRef : null}
        online={person !== null && presence.isOnline}
        channelBadge={chat.isChannel}
        groupBadge={chat.type === 'group' && !chat.isSaved && !chat.isChannel}
        botBadge={chat.participantIsBot}
        timerLabel={autoDeleteBadgeLabel(chat.autoDeleteSeconds)}
      />
      {spaceId === undefined ? null : <SpaceMark spaceId={spaceId} />}
      {checked ? (
        <View style={styles.check}>
          <Feather name="check" size={13} color={colors.onAccent} />
        </View>
      ) : null}
    </View>
  );
}

function TopLine({ conversation: chat, searchHit, subtitleOverride }: ChatListItemProps) {
  const styles = useStyles();
  const today = useToday();
  const { colors } = useTheme();
  const alias = useAlias(chat.participantId);
  return (
    <View style={styles.topLine}>
      <View style={styles.nameLine}>
        <Text style={styles.name} numberOfLines={1}>
          {chatName(chat, alias)}
        </Text>
        {chat.pinned ? (
          <MaterialCommunityIcons
            name="pin"
            size={13}
            color={colors.textSecondary}
            accessibilityLabel="Закреплён"
          />
        ) : null}
        {chat.muted ? (
          <Feather name="bell-off" size={13} color={colors.textSecondary} accessibilityLabel="Без звука" />
        ) : null}
      </View>
      {searchHit || subtitleOverride ? null : <DeliveryMark chat={chat} />}
      <Text style={styles.time}>
        {formatConversationListTime(searchHit?.at ?? chat.lastMessageAt, today)}
      </Text>
    </View>
  );
}

/**
 * Returns the newest message of a recently opened chat, which the chat list may not have yet. System chats
 * contain only notices, never the user's own messages.
 */
const useNewestMessage = ({ type, conversationId }: LocalConversationRecord) =>
  useMessageStore(({ byConversation }) =>
    type === 'system' ? undefined : byConversation[conversationId]?.rows[0],
  );

/** Delivery status of the user's own last message. Groups show it only inside the chat. */
function DeliveryMark({ chat }: { chat: LocalConversationRecord }) {
  const ownId = useAuthStore((state) => state.user?.id);
  const newest = useNewestMessage(chat);
  if (isBeingSent(newest)) return <PendingClock size={14} />;
  if (chat.type !== 'direct' || !ownId || chat.lastMessageSenderId !== ownId) return null;
  return <ReadMark chat={chat} ownId={ownId} />;
}

function ReadMark({ chat, ownId }: { chat: LocalConversationRecord; ownId: string }) {
  const { colors } = useTheme();
  const { conversationId, lastMessageSequence: sequence } = chat;
  const isRead = useMessageStore(({ readCursorsByConversation }) => {
    const cursors = Object.entries(readCursorsByConversation[conversationId] ?? {});
    return (
      sequence !== null && cursors.some(([userId, cursor]) => userId !== ownId && hasRead(cursor, sequence))
    );
  });
  return (
    <MaterialCommunityIcons
      name={isRead ? 'check-all' : 'check'}
      size={15}
      color={isRead ? colors.accent : colors.textSecondary}
      accessibilityLabel={isRead ? 'Прочитано' : 'Отправлено'}
    />
  );
}

function Preview({ conversation: chat, searchHit, subtitleOverride }: ChatListItemProps) {
  const styles = useStyles();
  const ownId = useAuthStore((state) => state.user?.id);
  const isTyping = useTypingUsersFor(chat.conversationId, ownId).length > 0;
  const draft = useDraftStore((state) =>
    previewOf(stripMarkup(newestDraftIn(state, chat.conversationId)).trim()),
  );
  if (searchHit) return <SearchSnippet {...searchHit} />;
  if (subtitleOverride) return <PreviewText>{subtitleOverride}</PreviewText>;
  if (isTyping) {
    return (
      <View style={styles.typing}>
        <TypingDots />
        <Text style={styles.typingText} numberOfLines={1}>
          печатает
        </Text>
      </View>
    );
  }
  if (draft) {
    return (
      <PreviewText>
        <Text style={styles.draft}>Черновик: </Text>
        {draft}
      </PreviewText>
    );
  }
  if (chat.lastPreviewKind === 'call') return <CallPreview chat={chat} />;
  return <LastMessage chat={chat} />;
}

function LastMessage({ chat }: { chat: LocalConversationRecord }) {
  const styles = useStyles();
  const showsSender = chat.type === 'group' && !chat.isChannel;
  const optimisticText = optimisticPreviewText(useNewestMessage(chat), chat);
  const isComplete = useConversationListStore((state) => state.isComplete);
  const sender = useSenderName(chat, showsSender && isComplete);
  const topics = useTopicsLine(chat);
  let text = previewText(chat, showsSender ? sender : null, isComplete);
  if (optimisticText !== null) text = showsSender ? `Вы: ${optimisticText}` : optimisticText;
  if (!topics) return <PreviewText>{text}</PreviewText>;
  return (
    <>
      <Text style={[styles.previewText, styles.topics]} numberOfLines={1}>
        {topics}
      </Text>
      <Text style={styles.previewText} numberOfLines={1}>
        {text}
      </Text>
    </>
  );
}

/** `canFetch` allows requesting a name that this device does not know yet. */
function useSenderName(chat: LocalConversationRecord, canFetch: boolean): string | null {
  const { conversationId, lastMessageSenderId: senderId } = chat;
  const isOwn = useAuthStore((state) => senderId !== null && state.user?.id === senderId);
  const alias = useAlias(senderId);
  const name = useGroupMemberNamesStore((state) =>
    senderId ? state.namesByConversation[conversationId]?.[senderId] : null,
  );
  const senderName = isOwn ? 'Вы' : alias || name || null;
  const missingId = canFetch && !senderName ? senderId : null;
  useEffect(() => {
    if (missingId) useGroupMemberNamesStore.getState().loadMissingName(conversationId, missingId);
  }, [conversationId, missingId]);
  return senderName;
}

function SearchSnippet({ snippet, matchStart, matchLength }: ChatRowSearchHit) {
  const styles = useStyles();
  const end = matchStart + matchLength;
  return (
    <PreviewText>
      {snippet.slice(0, matchStart)}
      <Text style={styles.match}>{snippet.slice(matchStart, end)}</Text>
      {snippet.slice(end)}
    </PreviewText>
  );
}

function PreviewText({ children }: { children: ReactNode }) {
  const styles = useStyles();
  return (
    <Text style={styles.previewText} numberOfLines={PREVIEW_LINES}>
      {children}
    </Text>
  );
}

function Badges({ chat }: { chat: LocalConversationRecord }) {
  const styles = useStyles();
  const { hasUnreadReaction, hasUnreadMention } = chat;
  const unreadCount = useUnseenCounts((countUnseen) => countUnseen(chat));
  return (
    <View style={styles.badges}>
      {hasUnreadReaction ? (
        <View style={[styles.mark, styles.reaction]} accessible accessibilityLabel="Новая реакция">
          <MaterialCommunityIcons name="heart" size={12} color="#FFFFFF" />
        </View>
      ) : null}
      {hasUnreadMention ? (
        <View style={styles.mark} accessible accessibilityLabel="Вас упомянули">
          <Text style={styles.badgeText}>@</Text>
        </View>
      ) : null}
      {unreadCount > 0 ? <CountBadge count={unreadCount} quiet={chat.muted} /> : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 14, outlineOffset: -2 },
  highlighted: { backgroundColor: colors.fillSubtle },
  texts: { flex: 1, minWidth: 0 },
  topLine: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  nameLine: { flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: 5 },
  name: { flexShrink: 1, color: colors.text, fontSize: 16, lineHeight: NAME_LINE_HEIGHT, fontWeight: '600' },
  time: { color: colors.textSecondary, fontSize: 12, lineHeight: 16 },
  bottomLine: {
    flexDirection: 'row',
    alignItems: 'flex-start',
    gap: 8,
    minHeight: PREVIEW_LINES * PREVIEW_LINE_HEIGHT,
  },
  preview: { flex: 1, minWidth: 0 },
  previewText: { color: colors.textSecondary, fontSize: 14, lineHeight: PREVIEW_LINE_HEIGHT },
  topics: { color: colors.text },
  typing: { flexDirection: 'row', alignItems: 'center', gap: 6, height: PREVIEW_LINE_HEIGHT },
  typingText: { color: colors.accent, fontSize: 14, lineHeight: PREVIEW_LINE_HEIGHT },
  draft: { color: colors.danger, fontWeight: '700' },
  match: { color: colors.text, backgroundColor: colors.fillSubtle },
  badges: { flexDirection: 'row', minWidth: 20, justifyContent: 'flex-end', paddingTop: 1 },
  mark: {
    width: 24,
    height: 24,
    marginTop: -2,
    marginRight: -6,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: colors.surface,
    borderRadius: 12,
    backgroundColor: colors.accent,
  },
  reaction: { backgroundColor: colors.danger },
  check: {
    position: 'absolute',
    right: -2,
    bottom: -2,
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: colors.surface,
    borderRadius: 11,
    backgroundColor: colors.accent,
  },
  badgeText: { color: colors.onAccent, fontSize: 12, lineHeight: 16, fontWeight: '700' },
}));
