import Feather from '@expo/vector-icons/Feather';
import { Text, View } from 'react-native';
import { pluralWord } from '@/model/plural';
import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';
import { hitArea } from '@/ui/hit-area';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { openDiscussion } from '../actions/discussion';
import { useChatState, useChatView } from '../chat-view';
import { BubbleButton } from './bubble-button';

const canStartComments = (row: MessageRow, detail: ConversationDetail | null) =>
  Boolean(detail?.isChannel && detail.discussionsEnabled && row.messageId && !row.isDeleted);

export function hasCommentsPill(row: MessageRow, detail: ConversationDetail | null): boolean {
  return row.discussionConversationId !== null || canStartComments(row, detail);
}

export function CommentsPill({ row, ownSide }: { row: MessageRow; ownSide: boolean }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const view = useChatView();
  const count = row.discussionCommentCount ?? 0;
  const unread = row.discussionUnreadCount ?? 0;
  const canStart = useChatState(({ detail }) => canStartComments(row, detail));
  const emptyLabel = canStart ? 'Прокомментировать' : 'Комментарии';
  const label =
    count > 0 ? `${count} ${pluralWord(count, 'комментарий', 'комментария', 'комментариев')}` : emptyLabel;
  return (
    <BubbleButton
      {...hitArea(4)}
      style={[styles.pill, ownSide && styles.ownPill]}
      onPress={() => void openDiscussion(view, row)}
    >
      <Feather name="message-circle" size={15} color={ownSide ? colors.bubbleOwnAccent : colors.accent} />
      <Text style={[styles.label, ownSide && styles.ownLabel]} numberOfLines={1}>
        {label}
      </Text>
      {unread > 0 ? (
        <View style={styles.badge}>
          <Text style={styles.badgeText}>{unread > 99 ? '99+' : unread}</Text>
        </View>
      ) : null}
      <Feather name="chevron-right" size={15} color={ownSide ? colors.bubbleOwnMeta : colors.textSecondary} />
    </BubbleButton>
  );
}

const useStyles = makeStyles((colors) => ({
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    marginTop: 8,
    paddingTop: 9,
    paddingBottom: 6,
    borderTopWidth: 1,
    borderTopColor: colors.hairline,
  },
  ownPill: { borderTopColor: colors.bubbleOwnTrack },
  label: { flex: 1, color: colors.accent, fontSize: 13, fontWeight: '600' },
  ownLabel: { color: colors.bubbleOwnText },
  badge: {
    minWidth: 18,
    height: 18,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 5,
    borderRadius: 9,
    backgroundColor: colors.danger,
  },
  badgeText: { color: '#FFFFFF', fontSize: 11, fontWeight: '700' },
}));
