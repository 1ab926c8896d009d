import { Text, View } from 'react-native';
import { formatClockTime, getSystemNoticeText } from '@/messaging/people';
import type { MessageRow } from '@/messaging/types';
import { makeStyles } from '@/ui/theme/make-styles';
import { useChatView } from '../contract';
import { MessageText } from '../text/message-text';

/** What the server wrote into the chat: who came, who went, what was changed. */
export function SystemNotice({ row }: { row: MessageRow }) {
  const styles = useStyles();
  const { chatId } = useChatView();
  const payload = row.systemNoticePayload ?? { type: row.systemNoticeType ?? '' };
  return (
    <View style={styles.notice}>
      <MessageText
        text={getSystemNoticeText(payload)}
        style={styles.text}
        context={{ conversationId: chatId }}
      />
      <Text style={styles.time}>{formatClockTime(row.createdAt)}</Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  notice: {
    alignSelf: 'center',
    maxWidth: '86%',
    marginVertical: 4,
    paddingHorizontal: 14,
    paddingVertical: 7,
    borderRadius: 14,
    backgroundColor: colors.surfaceElevated,
  },
  text: { color: colors.textSecondary, fontSize: 13, lineHeight: 18, textAlign: 'center' },
  time: { marginTop: 2, color: colors.textSecondary, fontSize: 10, textAlign: 'center', opacity: 0.8 },
}));
