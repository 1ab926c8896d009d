import Feather from '@expo/vector-icons/Feather';
import { createContext, type RefObject, useCallback, useRef, useState } from 'react';
import {
  type LayoutChangeEvent,
  Pressable,
  ScrollView,
  type ScrollViewInstance,
  type ScrollViewProps,
  StyleSheet,
  View,
} from 'react-native';
import { keepFocusOnPress } from './keep-focus';
import { isMouseDevice } from './pointer';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';

/** How far one click on an arrow scrolls. */
const ARROW_STEP = 120;

/** Scrolls a box of the strip into its middle. Null in strips that do not do this. */
export const ScrollToTabContext = createContext<((box: { x: number; width: number }) => void) | null>(null);

interface PillTabsScrollerProps extends ScrollViewProps {
  /** Scrolls the active tab into the middle. */
  centred?: boolean;
  /**
   * Extends to the edges of the page, beyond its cards. Not with a mouse: the arrows align with the cards.
   */
  fullBleed?: boolean;
}

/** A horizontal scroller for tabs and other small items. With a mouse, it has arrows at its ends. */
export function PillTabsScroller({ centred = false, fullBleed, ...props }: PillTabsScrollerProps) {
  const styles = useStyles();
  const [hasMouse] = useState(isMouseDevice);
  const scroller = useRef<ScrollViewInstance>(null);
  const [width, setWidth] = useState(0);
  const scrollToMiddle = useCallback(
    (box: { x: number; width: number }) =>
      scroller.current?.scrollTo({ x: Math.max(0, box.x + (box.width - width) / 2), animated: true }),
    [width],
  );
  const isFullBleed = fullBleed && !hasMouse;
  const scrollerProps = {
    ...props,
    style: [props.style, isFullBleed && styles.fullBleed],
    contentContainerStyle: [props.contentContainerStyle, isFullBleed && styles.fullBleedContent],
    horizontal: true,
    showsHorizontalScrollIndicator: false,
    onLayout: ({ nativeEvent }: LayoutChangeEvent) => setWidth(nativeEvent.layout.width),
  };
  return (
    <ScrollToTabContext value={centred && width > 0 ? scrollToMiddle : null}>
      {hasMouse ? (
        <StripWithArrows {...scrollerProps} scroller={scroller} width={width} />
      ) : (
        <ScrollView {...scrollerProps} ref={scroller} />
      )}
    </ScrollToTabContext>
  );
}

interface StripWithArrowsProps extends ScrollViewProps {
  scroller: RefObject<ScrollViewInstance | null>;
  width: number;
}

function StripWithArrows({ style, scroller, width, ...props }: StripWithArrowsProps) {
  const styles = useStyles();
  const [offset, setOffset] = useState(0);
  const [contentWidth, setContentWidth] = useState(0);
  const scrollBy = (distance: number) =>
    scroller.current?.scrollTo({ x: Math.max(0, offset + distance), animated: true });

  return (
    <View style={[styles.frame, style]}>
      <ScrollView
        scrollEventThrottle={16}
        {...props}
        ref={scroller}
        onScroll={(event) => {
          setOffset(event.nativeEvent.contentOffset.x);
          props.onScroll?.(event);
        }}
        onContentSizeChange={(newWidth, height) => {
          setContentWidth(newWidth);
          props.onContentSizeChange?.(newWidth, height);
        }}
      />
      {offset > 1 ? <Arrow side="left" onPress={() => scrollBy(-ARROW_STEP)} /> : null}
      {contentWidth - width - offset > 1 ? <Arrow side="right" onPress={() => scrollBy(ARROW_STEP)} /> : null}
    </View>
  );
}

function Arrow({ side, onPress }: { side: 'left' | 'right'; onPress: () => void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      {...keepFocusOnPress}
      style={[styles.arrow, side === 'left' ? { left: 0 } : { right: 0 }]}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel={side === 'left' ? 'Влево' : 'Вправо'}
    >
      <View style={[styles.arrowFill, styles[side]]} />
      <Feather name={`chevron-${side}`} size={18} color={colors.text} />
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  fullBleed: { marginHorizontal: -16 },
  fullBleedContent: { paddingHorizontal: 16 },
  frame: { overflow: 'hidden' },
  arrow: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    width: 30,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.background, // the fill is translucent: tabs under the arrow must not show through
  },
  arrowFill: { ...StyleSheet.absoluteFill, backgroundColor: colors.searchField },
  left: { borderTopLeftRadius: 22, borderBottomLeftRadius: 22 },
  right: { borderTopRightRadius: 22, borderBottomRightRadius: 22 },
}));
