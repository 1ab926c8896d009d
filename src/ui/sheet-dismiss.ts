import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { PanResponder, useWindowDimensions } from 'react-native';
import {
  Easing,
  interpolate,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { useBackPress } from './back-press';
import { SHEET_DRAG_THRESHOLD, shouldCloseSheet } from './sheet-drag';

const OPEN_ANIMATION = { duration: 260, easing: Easing.out(Easing.cubic) };
const CLOSE_ANIMATION = { duration: 200, easing: Easing.in(Easing.cubic) };

interface SheetOptions {
  /** Called before it closes; returning false keeps it open. */
  canClose?(): boolean;
  /**
   * Called once it has slid out, even if its owner closed it. Without this callback, it disappears together
   * with `visible`.
   */
  onHidden?(): void;
}

/**
 * Animates a bottom sheet: it slides in, follows a drag downwards, and closes when dragged far or fast
 * enough, or when the user goes back. Spread `panHandlers` onto the grab handle or header only, so that lists
 * inside the sheet can still scroll. The two styles are for Reanimated's `Animated.View`.
 */
export function useSheetDismiss(visible: boolean, onClosed: () => void, options: SheetOptions = {}) {
  const { height } = useWindowDimensions();
  const { canClose, onHidden } = options;
  const offset = useSharedValue(height);
  const springBack = () =>
    offset.set(withSpring(0, { damping: 32, stiffness: 320, overshootClamping: true }));
  const slideOut = (onFinish: () => void) => {
    const done = (finished?: boolean) => {
      'worklet';
      if (finished) scheduleOnRN(onFinish);
    };
    offset.set(withTiming(height, CLOSE_ANIMATION, done));
  };

  // Uses the latest height without depending on it: an open sheet stays where it is if the window is resized.
  const updatePosition = useEffectEvent((isOpen: boolean) => {
    if (!isOpen && onHidden) return slideOut(onHidden);
    offset.set(height); // also while closed, so that the next opening starts out of sight
    if (isOpen) offset.set(withTiming(0, OPEN_ANIMATION));
  });
  useEffect(() => updatePosition(visible), [visible]);

  const close = () => {
    if (canClose?.() === false) return springBack();
    slideOut(() => {
      onHidden?.();
      onClosed();
    });
  };
  useBackPress(visible, close);

  // The responder must survive a re-render during a drag, so it gets the latest `close` through this ref.
  const latestClose = useRef(close);
  useEffect(() => {
    latestClose.current = close;
  });
  const [responder] = useState(() =>
    PanResponder.create({
      onStartShouldSetPanResponder: () => true,
      onMoveShouldSetPanResponder: (_event, { dy }) => dy > SHEET_DRAG_THRESHOLD,
      onPanResponderMove: (_event, { dy }) => offset.set(Math.max(0, dy)),
      onPanResponderRelease: (_event, { dy, vy }) => {
        if (shouldCloseSheet(dy, vy)) latestClose.current();
        else springBack();
      },
      onPanResponderTerminate: springBack,
    }),
  );

  const sheetStyle = useAnimatedStyle(() => ({ transform: [{ translateY: offset.get() }] }));
  const backdropStyle = useAnimatedStyle(() => ({
    opacity: interpolate(offset.get(), [0, height], [1, 0], 'clamp'),
  }));
  return { panHandlers: responder.panHandlers, sheetStyle, backdropStyle, close };
}
