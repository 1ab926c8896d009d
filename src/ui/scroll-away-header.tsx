import { type ReactNode, useState } from 'react';
import { type LayoutChangeEvent, StyleSheet, View } from 'react-native';
import Animated, {
  useAnimatedReaction,
  useAnimatedScrollHandler,
  useAnimatedStyle,
  useSharedValue,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { topScrollMarginRef } from './scroll-margin';
import { makeStyles } from './theme/make-styles';
import { useViewHeight } from './view-height';

export type ScrollAwayHeader = ReturnType<typeof useScrollAwayHeader>;

/** Moves a band over a list: its search row scrolls away with the first rows, what is below that stays. */
export function useScrollAwayHeader() {
  const scrollY = useSharedValue(0);
  const searchHeight = useSharedValue(0);
  /** Shows the row to a user who reaches it with Tab. The next scroll hides it again. */
  const isSearchFocused = useSharedValue(false);
  const { height, measureProps } = useViewHeight();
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
    /** Height of the band, below which the list starts. */
    height,
    /** The search row has scrolled out of view. */
    collapsed,
    /** For the list. */
    scrollHandler,
    bandStyle,
    /** For the band. */
    measureProps,
    searchRow: {
      onLayout: ({ nativeEvent: { layout } }: LayoutChangeEvent) => searchHeight.set(layout.height),
      onFocus: () => isSearchFocused.set(true),
      onBlur: () => isSearchFocused.set(false),
    },
    /** Call this when another list, at this offset, becomes visible. Scrolls nothing. */
    reset: (offset = 0) => scrollY.set(Math.max(0, offset)),
    /** Returns the offset of the visible list. */
    getOffset: () => scrollY.get(),
  };
}

interface ScrollAwayHeaderAreaProps {
  header: ScrollAwayHeader;
  search: ReactNode;
  sticky?: ReactNode;
  /** Background of the band, if it differs from that of a list. */
  backgroundColor?: string;
  /** The list, or what replaces it. */
  children: ReactNode;
}

export function ScrollAwayHeaderArea({
  header,
  search,
  sticky,
  backgroundColor,
  children,
}: ScrollAwayHeaderAreaProps) {
  const styles = useStyles();
  return (
    <View style={styles.area} ref={topScrollMarginRef(header.height)}>
      {/* First, although it is above the list, so that keyboards and screen readers reach it first. */}
      <Animated.View
        style={[styles.band, backgroundColor ? { backgroundColor } : null, header.bandStyle]}
        {...header.measureProps}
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
