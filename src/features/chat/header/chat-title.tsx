import Feather from '@expo/vector-icons/Feather';
import { router } from 'expo-router';
import type { ComponentProps, ReactNode } from 'react';
import { Pressable, Text, useWindowDimensions, View } from 'react-native';
import { TopicIcon } from '@/features/groups/topics/topic-icon';
import { GENERAL_TOPIC_TITLE } from '@/features/groups/topics/topic-order';
import { pushChatRoute } from '@/features/navigation/open-chat';
import { autoDeleteBadgeLabel } from '@/model/auto-delete-labels';
import { getAvatarColor } from '@/model/people';
import { formatPresenceText } from '@/model/times';
import type { ConversationDetail } from '@/model/types/chats';
import { useAuthStore } from '@/store/auth-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useMessageStore } from '@/store/message-store';
import { usePresenceFor } from '@/store/presence-store';
import { useTypingUsersFor } from '@/store/typing-store';
import { Avatar } from '@/ui/avatar';
import { hitArea } from '@/ui/hit-area';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { getParentPost } from '../actions/leave-chat';
import { useChatState, useChatView } from '../chat-view';
import { useBotOfChat } from '../people/use-chat-bots';
import { openProfile } from '../text/open-link';
import { filterRowsByTopic } from '../threads/topic-view';
import { type Topics, useTopics } from '../threads/use-topics';
import {
  formatBotSubtitle,
  formatCommentsTitle,
  formatMemberSubtitle,
  formatMessageCount,
} from './header-texts';
import { TypingDots } from './typing-dots';

/** Shows who or what the chat is, and what is happening in it. */
export function ChatTitle() {
  const detail = useChatState((state) => state.detail);
  const topics = useTopics();
  const hasTopicHeader = topics.hasHeader;
  if (!detail) return null;
  if (detail.type === 'system') return <TitleRow title="Уведомления" />;
  if (detail.isSaved) return <SavedTitle />;
  if (detail.isDiscussionThread) return <CommentsTitle detail={detail} />;
  if (detail.type === 'direct' && detail.participant) return <PersonTitle detail={detail} />;
  return hasTopicHeader ? <TopicTitle topics={topics} /> : <GroupTitle detail={detail} />;
}

/** Below this width, as in a zoomed browser on a phone, the name needs the space of the avatar. */
const MIN_WIDTH_WITH_AVATAR = 230;

interface TitleRowProps {
  avatar?: ReactNode;
  title: string;
  subtitle?: ReactNode;
  /** Opens more information about the chat. */
  onPress?: false | (() => void);
}

function TitleRow({ avatar, title, subtitle, onPress }: TitleRowProps) {
  const styles = useStyles();
  const { width } = useWindowDimensions();
  const row = (
    <View style={styles.row}>
      {width < MIN_WIDTH_WITH_AVATAR ? null : avatar}
      <View style={styles.texts}>
        <Text style={styles.title} numberOfLines={1} accessibilityRole="header">
          {title}
        </Text>
        {subtitle}
      </View>
    </View>
  );
  if (!onPress) return row;
  return (
    <Pressable style={{ flex: 1 }} accessibilityRole="button" {...hitArea(8)} onPress={onPress}>
      {row}
    </Pressable>
  );
}

function SavedTitle() {
  const { colors } = useTheme();
  const { chatId } = useChatView();
  return (
    <TitleRow
      avatar={<Avatar size={50} name="Избранное" icon="bookmark" color={colors.notificationIcon} />}
      title="Избранное"
      onPress={() => router.push({ pathname: '/group/saved', params: { chatId } })}
    />
  );
}

function PersonTitle({ detail }: { detail: ConversationDetail }) {
  const styles = useStyles();
  const person = detail.participant!;
  const name = useChatState(({ people }) => people.names[person.id]) ?? '';
  const avatar = useChatState(({ people }) => people.avatars[person.id]) ?? null;
  const presence = usePresenceFor(person);
  const bot = useBotOfChat();
  const isTyping = useOthersTyping(detail.id).length > 0;

  let subtitle = (
    <Text style={[styles.subtitle, presence.isOnline && styles.active]}>
      {formatPresenceText(presence, /* capitalise */ true)}
    </Text>
  );
  if (person.isBot) subtitle = <Text style={styles.subtitle}>{formatBotSubtitle(bot?.userCount)}</Text>;
  else if (isTyping) subtitle = <TypingLine text="печатает" />;
  return (
    <TitleRow
      avatar={
        <Avatar
          size={50}
          name={name}
          color={getAvatarColor(person.id)}
          uri={avatar}
          botBadge={person.isBot}
          timerLabel={autoDeleteBadgeLabel(detail.autoDeleteSeconds)}
        />
      }
      title={name}
      subtitle={subtitle}
      onPress={() => openProfile(person.id)}
    />
  );
}

const openGroupDetails = (chatId: string) => router.push({ pathname: '/group/details', params: { chatId } });

function GroupTitle({ detail }: { detail: ConversationDetail }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const title = useChatState((state) => state.groupTitle) ?? detail.title ?? 'Группа';
  const typingLine = useGroupTypingLine(detail.id);
  const icon: ComponentProps<typeof Feather>['name'] = detail.isChannel ? 'volume-2' : 'users';
  return (
    <TitleRow
      avatar={
        <Avatar
          size={50}
          name={title}
          color={getAvatarColor(detail.id)}
          uri={detail.avatarRef ?? null}
          timerLabel={autoDeleteBadgeLabel(detail.autoDeleteSeconds)}
        />
      }
      title={title}
      subtitle={
        typingLine ? (
          <TypingLine text={typingLine} />
        ) : (
          <View style={styles.members}>
            <Feather name={icon} size={12} color={colors.textSecondary} />
            <Text style={styles.subtitle} numberOfLines={1}>
              {formatMemberSubtitle(detail)}
            </Text>
          </View>
        )
      }
      onPress={() => openGroupDetails(detail.id)}
    />
  );
}

/** The topic fills the screen; tapping its header still opens the page of its group. */
function TopicTitle({ topics: { openTopic, topics } }: { topics: Topics }) {
  const styles = useStyles();
  const { chatId } = useChatView();
  const rows = useMessageStore((state) => state.byConversation[chatId]?.rows) ?? [];
  const typingLine = useGroupTypingLine(chatId);
  return (
    <TitleRow
      avatar={
        <View style={styles.topicIcon}>
          <TopicIcon topic={openTopic} size={40} />
        </View>
      }
      title={openTopic?.title ?? GENERAL_TOPIC_TITLE}
      subtitle={
        typingLine ? (
          <TypingLine text={typingLine} />
        ) : (
          <Text style={styles.subtitle}>
            {formatMessageCount(filterRowsByTopic(rows, openTopic?.id ?? null, topics))}
          </Text>
        )
      }
      onPress={() => openGroupDetails(chatId)}
    />
  );
}

/** The header of the comments on a post, which leads to that post. */
function CommentsTitle({ detail }: { detail: ConversationDetail }) {
  const rows = useMessageStore((state) => state.byConversation[detail.id]?.rows);
  const typingLine = useGroupTypingLine(detail.id);
  const view = useChatView();
  const parentId = useChatState((state) => getParentPost(state)?.chatId);
  const storedParent = useChatState((state) => state.discussionParent?.chat);
  const listedParent = useConversationListStore((state) =>
    state.conversations.find((conversation) => conversation.conversationId === parentId),
  );
  const parent = listedParent ?? storedParent;
  const openParent = () => {
    const params = getParentPost(view.store.getState());
    if (params) pushChatRoute(params);
  };
  return (
    <TitleRow
      avatar={
        <Avatar
          size={50}
          name={parent?.decryptedTitle ?? parent?.title ?? 'Комментарии'}
          color={getAvatarColor(parentId ?? detail.id)}
          uri={parent?.avatarRef ?? null}
        />
      }
      title={formatCommentsTitle(rows ?? [])}
      subtitle={typingLine ? <TypingLine text={typingLine} /> : null}
      onPress={openParent}
    />
  );
}

function TypingLine({ text }: { text: string }) {
  const styles = useStyles();
  return (
    <View style={styles.members}>
      <TypingDots />
      <Text style={[styles.subtitle, styles.active]} numberOfLines={1}>
        {text}
      </Text>
    </View>
  );
}

function useOthersTyping(chatId: string): string[] {
  const ownId = useAuthStore((state) => state.user?.id);
  return useTypingUsersFor(chatId).filter((id) => id !== ownId);
}

function useGroupTypingLine(chatId: string): string | null {
  const userIds = useOthersTyping(chatId);
  const name = useChatState(({ people }) => (userIds[0] ? people.names[userIds[0]] : undefined));
  if (userIds.length === 0) return null;
  if (userIds.length > 1) return 'Несколько участников печатают';
  return name ? `${name} печатает` : 'Печатает';
}

const useStyles = makeStyles((colors) => ({
  row: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: 12 },
  texts: { flex: 1, gap: 1 },
  title: { color: colors.text, fontSize: 17, fontWeight: '600' },
  subtitle: { flexShrink: 1, color: colors.textSecondary, fontSize: 12 },
  active: { color: colors.accent },
  topicIcon: { width: 50, alignItems: 'center' },
  members: { flexDirection: 'row', alignItems: 'center', gap: 5 },
}));
