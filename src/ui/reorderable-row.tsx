import Feather from '@expo/vector-icons/Feather';
import type { ReactNode } from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { adjustableProps } from './adjustable-props';
import { DragHandle } from './drag-handle';
import { hitArea } from './hit-area';
import { getDragTarget } from './reorder-maths';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';

export const REORDERABLE_ROW_HEIGHT = 68;

export interface ReorderableRowProps {
  index: number;
  /** Number of rows in the whole list. */
  count: number;
  /** Must remove the item at `from`, insert it at `to`, and render the rows with their new indexes. */
  onMove: (from: number, to: number) => void;
  onDragEnd: () => void;
  children: ReactNode;
  style?: StyleProp<ViewStyle>;
  /** The distance between two rows. Rows of a different height need it in `style`, too. */
  rowHeight?: number;
}

/** A row that is dragged by its handle to another position. The parent stores the order. */
export function ReorderableRow(props: ReorderableRowProps) {
  const { index, count, onMove, onDragEnd, children, style, rowHeight = REORDERABLE_ROW_HEIGHT } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const isDragged = useSharedValue(false);
  const offset = useSharedValue(0);
  const startIndex = useSharedValue(0);
  const currentIndex = useSharedValue(0);

  const start = () => {
    'worklet';
    startIndex.set(index);
    currentIndex.set(index);
    isDragged.set(true);
  };
  const drag = (distance: number) => {
    'worklet';
    const target = getDragTarget(startIndex.get(), distance, rowHeight, count);
    if (target !== currentIndex.get()) {
      scheduleOnRN(onMove, currentIndex.get(), target);
      currentIndex.set(target);
    }
    // `onMove` moves the row by whole positions. The offset is the rest.
    offset.set(distance - (currentIndex.get() - startIndex.get()) * rowHeight);
  };
  const end = () => {
    'worklet';
    offset.set(withTiming(0, { duration: 150 }));
    isDragged.set(false);
    scheduleOnRN(onDragEnd);
  };

  const dragStyle = useAnimatedStyle(() => ({
    transform: [{ translateY: offset.get() }],
    zIndex: isDragged.get() ? 10 : 0,
    opacity: isDragged.get() ? 0.9 : 1,
  }));

  const step = (direction: number) => {
    const target = index + direction;
    if (target < 0 || target >= count) return;
    onMove(index, target);
    onDragEnd();
  };

  return (
    <Animated.View style={[styles.row, style, dragStyle]}>
      <DragHandle onStart={start} onDrag={drag} onEnd={end}>
        <View
          style={styles.handle}
          {...hitArea(10)}
          {...adjustableProps(step)}
          accessibilityLabel="Переместить"
          aria-valuemin={1}
          aria-valuemax={count}
          aria-valuenow={index + 1}
        >
          <Feather name="menu" size={18} color={colors.textSecondary} />
        </View>
      </DragHandle>
      <View style={styles.content}>{children}</View>
    </Animated.View>
  );
}

const useStyles = makeStyles((colors) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    height: REORDERABLE_ROW_HEIGHT,
    backgroundColor: colors.surface,
  },
  handle: { alignSelf: 'stretch', justifyContent: 'center', paddingHorizontal: 14 },
  content: { flex: 1, minWidth: 0 },
}));
