import Feather from '@expo/vector-icons/Feather';
import { Text, View } from 'react-native';
import { MISSED_CALL_COLOR } from '@/features/calls/call-outcome-color';
import { formatCallNoticeText, isMissedCallOutcome } from '@/model/calls';
import type { LocalConversationRecord } from '@/storage/types';
import { useAuthStore } from '@/store/auth-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

/** Preview line of a chat whose last message is a call. */
export function CallPreview({ chat }: { chat: LocalConversationRecord }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { lastPreviewCallerId: callerId, lastPreviewCallOutcome: outcome } = chat;
  const isOutgoing = useAuthStore(({ user }) => user !== null && user.id === callerId);
  const color = isMissedCallOutcome(outcome, isOutgoing) ? MISSED_CALL_COLOR : colors.accent;
  return (
    <View style={styles.line}>
      <Feather name={isOutgoing ? 'phone-outgoing' : 'phone-incoming'} size={14} color={color} />
      <Text style={[styles.text, { color }]} numberOfLines={1}>
        {formatCallNoticeText(outcome, isOutgoing)}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  line: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  text: { flexShrink: 1, fontSize: 14, lineHeight: 19 },
}));
