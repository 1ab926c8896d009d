import Feather from '@expo/vector-icons/Feather';
import { type ReactNode, useRef } from 'react';
import { View } from 'react-native';
import Swipeable, { type SwipeableMethods } from 'react-native-gesture-handler/ReanimatedSwipeable';
import Animated, { interpolate, type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import type { MessageRow } from '@/model/types/timeline';
import { useThemeStore } from '@/store/theme-store';
import { isMouseDevice } from '@/ui/pointer';
import { makeStyles } from '@/ui/theme/make-styles';
import { useCanReply } from '../actions/can-write';
import { beginReply } from '../actions/reply-edit';
import { useChatState, useChatView } from '../chat-view';

/** Starts a reply when the message is swiped far enough in the direction the user has chosen. */
export function SwipeToReply({ row, children }: { row: MessageRow; children: ReactNode }) {
  const view = useChatView();
  const direction = useThemeStore((state) => state.replySwipe);
  const swipeable = useRef<SwipeableMethods>(null);
  const canReply = useCanReply(row);
  const isSelecting = useChatState((state) => state.selectedIds !== null);
  if (!row.messageId || !canReply || isMouseDevice()) return children;

  const hints =
    direction === 'left'
      ? { renderRightActions: (drag: SharedValue<number>) => <ReplyHint drag={drag} /> }
      : { renderLeftActions: (drag: SharedValue<number>) => <ReplyHint drag={drag} /> };
  return (
    <Swipeable
      key={direction}
      ref={swipeable}
      enabled={!isSelecting}
      friction={2}
      leftThreshold={40}
      rightThreshold={40}
      dragOffsetFromLeft={24}
      dragOffsetFromRight={-24}
      overshootLeft={false}
      overshootRight={false}
      {...hints}
      onSwipeableWillOpen={() => {
        // Before the row slides back, so that anything sent meanwhile is already a reply.
        beginReply(view, row);
        swipeable.current?.close();
      }}
    >
      {children}
    </Swipeable>
  );
}

/** Grows from nothing as the message is dragged away from it. */
function ReplyHint({ drag }: { drag: SharedValue<number> }) {
  const styles = useStyles();
  const animatedStyle = useAnimatedStyle(() => ({
    opacity: interpolate(drag.value, [0, 0.35, 1], [0, 0.7, 1], 'clamp'),
    transform: [{ scale: interpolate(drag.value, [0, 1], [0.3, 1], 'clamp') }],
  }));
  return (
    <View style={styles.hint}>
      <Animated.View style={[styles.badge, animatedStyle]}>
        <Feather name="corner-up-left" size={20} color="#FFFFFF" />
      </Animated.View>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  hint: { width: 64, alignItems: 'center', justifyContent: 'center' },
  badge: {
    width: 36,
    height: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 18,
    backgroundColor: 'rgba(0,0,0,0.28)',
  },
}));
