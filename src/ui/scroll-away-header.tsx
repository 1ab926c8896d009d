import { type ReactNode, useState } from 'react';
import { type LayoutChangeEvent, StyleSheet, View } from 'react-native';
import Animated, {
  useAnimatedReaction,
  useAnimatedScrollHandler,
  useAnimatedStyle,
  useSharedValue,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { belowBand } from './below-band';
import { makeStyles } from './theme/make-styles';
import { useViewHeight } from './view-height';

export type ScrollAwayHeader = ReturnType<typeof useScrollAwayHeader>;

/** A band over a list: its search row leaves with the first rows, what lies below that stays. */
export function useScrollAwayHeader() {
  const scrollY = useSharedValue(0);
  const searchHeight = useSharedValue(0);
  /** Whoever gets there by Tab sees where he is. The next scroll takes the row away again. */
  const isSearchFocused = useSharedValue(false);
  const { height, measured } = useViewHeight();
  const [collapsed, setCollapsed] = useState(false);

  const scrollHandler = useAnimatedScrollHandler((event) => {
    scrollY.set(Math.max(0, event.contentOffset.y));
    isSearchFocused.set(false);
  });
  const bandStyle = useAnimatedStyle(() => ({
    transform: [{ translateY: isSearchFocused.get() ? 0 : -Math.min(scrollY.get(), searchHeight.get()) }],
  }));
  useAnimatedReaction(
    () => searchHeight.get() > 0 && scrollY.get() >= searchHeight.get(),
    (isAway, wasAway) => {
      if (isAway !== wasAway) scheduleOnRN(setCollapsed, isAway);
    },
  );

  return {
    /** How far below its top the list begins. */
    height,
    /** The search row is out of sight. */
    collapsed,
    /** For the list. */
    scrollHandler,
    bandStyle,
    /** For the band. */
    measured,
    searchRow: {
      onLayout: ({ nativeEvent: { layout } }: LayoutChangeEvent) => searchHeight.set(layout.height),
      onFocus: () => isSearchFocused.set(true),
      onBlur: () => isSearchFocused.set(false),
    },
    /** Another list, at this offset, is in view now. Scrolls nothing. */
    reset: (offset = 0) => scrollY.set(Math.max(0, offset)),
    /** Of the list in view. */
    getOffset: () => scrollY.get(),
  };
}

interface ScrollAwayHeaderAreaProps {
  header: ScrollAwayHeader;
  search: ReactNode;
  sticky?: ReactNode;
  /** The colour of the band, where it is not that of a list. */
  ground?: string;
  /** The list, or what stands in its place. */
  children: ReactNode;
}

export function ScrollAwayHeaderArea({
  header,
  search,
  sticky,
  ground,
  children,
}: ScrollAwayHeaderAreaProps) {
  const styles = useStyles();
  return (
    <View style={styles.area} ref={belowBand(header.height)}>
      {/* First, though it lies above the list: so it is reached by keyboard, and read. */}
      <Animated.View
        style={[styles.band, ground ? { backgroundColor: ground } : null, header.bandStyle]}
        {...header.measured}
      >
        <View {...header.searchRow}>{search}</View>
        {sticky}
      </Animated.View>
      {children}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  area: { flex: 1, overflow: 'hidden' },
  band: {
    ...StyleSheet.absoluteFill,
    bottom: 'auto',
    zIndex: 1,
    paddingBottom: 8,
    backgroundColor: colors.surface,
  },
}));
