import Feather from '@expo/vector-icons/Feather';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useCallStore } from '@/store/call-store';
import { IconButton } from '@/ui/icon-button';
import { pressFade } from '@/ui/press-fill';
import { hangUp, setMinimized } from '../call-service';
import { CALL_BAR_HEIGHT, useCallBarOffset } from '../minimized-call';
import { formatMinimizedCall } from './call-texts';
import { useCallClock } from './use-call-clock';

/** Bar across the top of the window while a call without video is minimised. */
export function CallMinimizedBar() {
  return useCallBarOffset() > 0 ? <Bar /> : null;
}

function Bar() {
  const { top } = useSafeAreaInsets();
  const now = useCallClock();
  const text = useCallStore((state) => formatMinimizedCall(state, now));
  return (
    <View style={[styles.bar, { height: top + CALL_BAR_HEIGHT, paddingTop: top }]}>
      <Pressable
        style={pressFade(styles.back)}
        accessibilityRole="button"
        accessibilityLabel="Вернуться к звонку"
        onPress={() => setMinimized(false)}
      >
        <Feather name="phone-call" size={16} color="#FFFFFF" />
        <Text style={styles.text} numberOfLines={1}>
          {text}
        </Text>
      </Pressable>
      <IconButton
        icon="phone-off"
        size={18}
        color="#FFFFFF"
        hitSlop={10}
        style={styles.end}
        label="Завершить звонок"
        onPress={hangUp}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    position: 'absolute',
    top: 0,
    right: 0,
    left: 0,
    flexDirection: 'row',
    alignItems: 'center',
    backgroundColor: '#1F9E55',
    pointerEvents: 'auto',
  },
  back: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minWidth: 0,
    height: CALL_BAR_HEIGHT,
    paddingLeft: 16,
  },
  text: { flexShrink: 1, color: '#FFFFFF', fontSize: 14, fontWeight: '600', fontVariant: ['tabular-nums'] },
  end: { marginHorizontal: 16 },
});
