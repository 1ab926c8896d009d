import { Pressable, Text, View } from 'react-native';
import { stripMarkup } from '@/model/markup';
import type { ScheduledMessage } from '@/store/scheduled-rows';
import { rightClick } from '@/ui/pointer';
import { makeStyles } from '@/ui/theme/make-styles';
import { formatRepeat, formatRepeatLeft, formatTime } from './schedule-texts';

interface ScheduledBubbleProps {
  message: ScheduledMessage;
  onOpenMenu(): void;
}

export function ScheduledBubble({ message, onOpenMenu }: ScheduledBubbleProps) {
  const styles = useStyles();
  const { scheduledAt, failureReason } = message;
  const repeat = formatRepeatLine(message);
  return (
    <Pressable
      style={styles.bubble}
      onPress={onOpenMenu}
      onLongPress={onOpenMenu}
      {...rightClick(onOpenMenu)}
      accessibilityRole="button"
    >
      <Text style={styles.text}>{stripMarkup(message.renderText)}</Text>
      {repeat ? <Text style={styles.note}>{repeat}</Text> : null}
      {message.enableDiscussion ? <Text style={styles.note}>С комментариями</Text> : null}
      <View style={styles.bottomLine}>
        {failureReason ? (
          <Text style={styles.failure}>
            {failureReason === 'when_online_expired'
              ? 'Не отправлено: собеседник не появлялся'
              : 'Не отправлено'}
          </Text>
        ) : null}
        <Text style={styles.time}>{scheduledAt ? formatTime(new Date(scheduledAt)) : '—'}</Text>
      </View>
    </Pressable>
  );
}

function formatRepeatLine({
  repeatEvery,
  repeatUnit,
  repeatCount,
  sentCount,
}: ScheduledMessage): string | null {
  if (!repeatEvery || !repeatUnit) return null;
  const rule = formatRepeat(repeatEvery, repeatUnit);
  return repeatCount ? `${rule}, ${formatRepeatLeft(sentCount, repeatCount)}` : rule;
}

const useStyles = makeStyles((colors) => ({
  bubble: {
    alignSelf: 'flex-end',
    maxWidth: '80%',
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: 16,
    backgroundColor: colors.bubbleOwn,
  },
  text: { color: colors.bubbleOwnText, fontSize: 16, lineHeight: 21 },
  note: { marginTop: 4, color: colors.bubbleOwnMeta, fontSize: 13, lineHeight: 17 },
  bottomLine: { flexDirection: 'row', alignSelf: 'flex-end', gap: 8, marginTop: 2 },
  failure: { flexShrink: 1, color: colors.danger, fontSize: 12, lineHeight: 16 },
  time: { color: colors.bubbleOwnMeta, fontSize: 12, lineHeight: 16 },
}));
