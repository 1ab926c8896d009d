import { Text, View } from 'react-native';
import { formatReadTime } from '@/model/times';
import type { MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatState, useChatView } from '../chat-view';
import { hasExactReadTime } from '../rows/receipt';

export const READ_TIME_HEIGHT = 42;

/** Returns when the other person in a direct chat read the user's message; null if unread or unknown. */
export function useReadTime(row: MessageRow): string | null {
  const { chatId } = useChatView();
  const peerId = useChatState(({ detail }) =>
    detail?.type === 'direct' ? detail.participant?.id : undefined,
  );
  const cursor = useMessageStore((state) => state.readCursorsByConversation[chatId]?.[peerId ?? '']);
  const timeline = useMessageStore((state) => state.byConversation[chatId]);
  return timeline && peerId && cursor && hasExactReadTime(row, peerId, cursor, timeline)
    ? cursor.readAt
    : null;
}

export function ReadTime({ time }: { time: string }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.line}>
      <MaterialCommunityIcons name="check-all" size={18} color={colors.accent} />
      <Text style={styles.text}>Прочитано {formatReadTime(time)}</Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    height: READ_TIME_HEIGHT,
    paddingHorizontal: 20,
    borderBottomWidth: 1,
    borderBottomColor: colors.divider,
  },
  text: { color: colors.textSecondary, fontSize: 14 },
}));
