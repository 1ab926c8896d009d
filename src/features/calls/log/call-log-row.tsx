import Feather from '@expo/vector-icons/Feather';
import { memo } from 'react';
import { Text, View } from 'react-native';
import { useToday } from '@/core/clock';
import {
  displayedCallOutcome,
  formatCallDuration,
  formatCallNoticeText,
  isMissedCallOutcome,
} from '@/model/calls';
import { getAvatarColor } from '@/model/people';
import type { LocalCallRecord } from '@/model/types/calls';
import { Avatar } from '@/ui/avatar';
import { hapticLongPress } from '@/ui/haptics';
import { suppressClickAfterPress } from '@/ui/suppress-click';
import { makeStyles } from '@/ui/theme/make-styles';
import { getCallOutcomeColor, MISSED_CALL_COLOR } from '../call-outcome-color';
import { type CallLogEntry, formatLogTime, getPeerName } from './call-log';
import { CallRow } from './call-row';

const ROW_STYLE = { paddingVertical: 9 };

interface CallLogRowProps {
  entry: CallLogEntry;
  alias: string | null | undefined;
  onPress(call: LocalCallRecord): void;
  /** `pageY` is the vertical position for the menu. */
  onLongPress(call: LocalCallRecord, pageY: number): void;
}

/** Memoised: pass stable handlers. */
export const CallLogRow = memo(function CallLogRow({ entry, alias, onPress, onLongPress }: CallLogRowProps) {
  const styles = useStyles();
  const today = useToday();
  const { call, repeatCount } = entry;
  const { isOutgoing, media, durationSeconds } = call;
  const outcome = displayedCallOutcome(call.outcome, durationSeconds);
  const name = getPeerName(call, alias);
  const color = getCallOutcomeColor(outcome, isOutgoing);
  return (
    <CallRow
      gap={12}
      rowStyle={ROW_STYLE}
      buttons={[{ media, name, onPress: () => onPress(call) }]}
      onPress={() => onPress(call)}
      onLongPress={({ nativeEvent }) => {
        suppressClickAfterPress(); // otherwise releasing the finger would tap a menu item
        hapticLongPress();
        onLongPress(call, nativeEvent.pageY);
      }}
      onRightClick={({ pageY }) => onLongPress(call, pageY)}
    >
      <Avatar size={48} name={name} color={getAvatarColor(call.peerUserId)} uri={call.peerAvatarUrl} />
      <View style={styles.texts}>
        <Text
          style={[styles.name, isMissedCallOutcome(outcome, isOutgoing) && styles.missed]}
          numberOfLines={1}
        >
          {repeatCount > 1 ? `${name} (${repeatCount})` : name}
        </Text>
        <View style={styles.line}>
          <Feather
            name={isOutgoing ? 'arrow-up-right' : 'arrow-down-left'}
            size={14}
            color={color}
            accessibilityLabel={formatCallNoticeText(outcome, isOutgoing, media)}
          />
          {media === 'VIDEO' ? <Feather name="video" size={13} color={color} /> : null}
          <Text style={styles.detail} numberOfLines={1}>
            {formatLogTime(call.createdAt, today)}
            {durationSeconds ? ` · ${formatCallDuration(durationSeconds)}` : ''}
          </Text>
        </View>
      </View>
    </CallRow>
  );
});

const useStyles = makeStyles((colors) => ({
  texts: { flex: 1, minWidth: 0, gap: 3 },
  name: { color: colors.text, fontSize: 16, lineHeight: 21, fontWeight: '600' },
  missed: { color: MISSED_CALL_COLOR },
  line: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  detail: { flexShrink: 1, color: colors.textSecondary, fontSize: 13, lineHeight: 17 },
}));
