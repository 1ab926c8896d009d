import { Text, View } from 'react-native';
import { chatName } from '@/messaging/chat-texts';
import { makeStyles } from '@/ui/theme/make-styles';
import { useChatState } from '../chat-view';
import { ConversationRow } from './conversation-row';

/** The post above its comments, as a read-only message without actions. */
export function DiscussionParentPost() {
  const styles = useStyles();
  const parent = useChatState((state) => state.discussionParent);
  if (!parent) return null;
  const { row, chat } = parent;
  const isPost = chat?.isChannel;
  return (
    <View style={styles.column}>
      <View style={styles.post}>
        <ConversationRow
          row={{
            ...row,
            messageId: null,
            sequence: null, // its own chat shows who has read it
            replyToMessageId: null,
            forwardedFromSenderId: null,
            isOwn: row.isOwn && !isPost,
            senderId: isPost ? null : row.senderId,
            authorName: isPost ? chatName(chat, null, 'Канал') : null,
            discussionConversationId: null,
            discussionCommentCount: null,
            discussionUnreadCount: null,
          }}
        />
      </View>
      <Text style={styles.label}>Начало обсуждения</Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  column: { alignItems: 'center', gap: 10, paddingTop: 8, paddingBottom: 16 },
  post: { width: '100%' },
  label: {
    paddingHorizontal: 12,
    paddingVertical: 5,
    borderRadius: 12,
    backgroundColor: colors.surfaceElevated,
    color: colors.textSecondary,
    fontSize: 12,
    fontWeight: '600',
  },
}));
