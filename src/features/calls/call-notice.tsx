import Feather from '@expo/vector-icons/Feather';
import { Text, View } from 'react-native';
import { describeCallNotice, formatCallDuration } from '@/model/calls';
import type { CallMedia } from '@/model/types/calls';
import type { SystemNoticePayload } from '@/model/types/messages';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { getCallOutcomeColor } from './call-outcome-color';

interface CallSystemMessageProps {
  payload: SystemNoticePayload;
  currentUserId: string | null | undefined;
  timeLabel: string;
  /** Omit to disable calling back. */
  onCallBack?: (media: CallMedia) => void;
}

/** A call's entry in the chat. */
export function CallSystemMessage({ payload, currentUserId, timeLabel, onCallBack }: CallSystemMessageProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { outcome, media, isOutgoing, text } = describeCallNotice(payload, currentUserId);
  const { callDurationSeconds: seconds } = payload;
  return (
    <View style={styles.bubble}>
      <View style={styles.texts}>
        <Text style={styles.title}>{text}</Text>
        <View style={styles.line}>
          <Feather
            name={isOutgoing ? 'arrow-up-right' : 'arrow-down-left'}
            size={14}
            color={getCallOutcomeColor(outcome, isOutgoing)}
          />
          <Text style={styles.detail}>
            {timeLabel}
            {seconds ? `   ${formatCallDuration(seconds)}` : ''}
          </Text>
        </View>
      </View>
      <IconButton
        icon={media === 'VIDEO' ? 'video' : 'phone'}
        color={colors.onAccent}
        hitSlop={10}
        style={styles.button}
        label={media === 'VIDEO' ? 'Перезвонить с видео' : 'Перезвонить'}
        onPress={onCallBack && (() => onCallBack(media))}
      />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  bubble: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    maxWidth: '85%',
    paddingLeft: 14,
    paddingRight: 10,
    paddingVertical: 9,
    borderRadius: 18,
    backgroundColor: colors.bubbleOther,
  },
  texts: { flexShrink: 1, gap: 3 },
  title: { color: colors.text, fontSize: 15, lineHeight: 20, fontWeight: '600' },
  line: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  detail: { flexShrink: 1, color: colors.textSecondary, fontSize: 12, lineHeight: 16 },
  button: {
    width: 38,
    height: 38,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 19,
    backgroundColor: colors.accent,
  },
}));
