import { Feather } from '@expo/vector-icons';
import { Pressable, Text, View } from 'react-native';
import { useMessageStore } from '@/store/message-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatState, useChatView } from '../contract';

interface JumpDownButtonProps {
  bottom: number;
  /** The rows end before the newest message. */
  isDetached: boolean;
  onPress(): void;
}

/** Back to the newest message, with the number of those that wait there. */
export function JumpDownButton({ bottom, isDetached, onPress }: JumpDownButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { chatId } = useChatView();
  const atLiveEnd = useChatState((state) => state.atLiveEnd);
  const unreadBelow = useChatState((state) => state.unreadBelow);
  const arrived = useMessageStore((state) => state.byConversation[chatId]?.pendingNewerCount ?? 0);
  if (atLiveEnd && !isDetached) return null;
  const count = unreadBelow + (isDetached ? arrived : 0);
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={count > 0 ? `К последнему сообщению, новых: ${count}` : 'К последнему сообщению'}
      hitSlop={6}
      style={[styles.place, { bottom }]}
      onPress={onPress}
    >
      <View style={styles.circle}>
        <Feather name="chevron-down" size={22} color={colors.text} />
      </View>
      {count > 0 ? (
        <View style={styles.badge}>
          <Text style={styles.badgeText}>{count > 99 ? '99+' : count}</Text>
        </View>
      ) : null}
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  place: {
    position: 'absolute',
    right: 6,
    width: 58,
    height: 50,
    alignItems: 'center',
    justifyContent: 'flex-end',
  },
  circle: {
    width: 42,
    height: 42,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 21,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surfaceElevated,
  },
  badge: {
    position: 'absolute',
    top: 0,
    right: 4,
    minWidth: 20,
    height: 20,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 5,
    borderRadius: 10,
    backgroundColor: colors.accent,
  },
  badgeText: { color: '#FFFFFF', fontSize: 11, fontWeight: '700' },
}));
