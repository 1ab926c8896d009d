import { useRef, useState } from 'react';
import { Animated, Easing } from 'react-native';

const COLLAPSE_MS = 260;

/**
 * Expands and collapses a text of which only the start is shown at first. Its height changes within the
 * list's normal layout; once expanded, the text takes its natural height.
 */
export function useExpandableText(closedHeight: number) {
  const [isOpen, setOpen] = useState(false);
  /** Collapsed to the start of the text, animating, or at its natural height. */
  const [room, setRoom] = useState<'closed' | 'moving' | 'free'>('closed');
  const [height] = useState(() => new Animated.Value(0));
  /** Height of the whole text; 0 until it has been rendered. */
  const wholeHeight = useRef(0);

  const moveTo = (toValue: number, end: 'closed' | 'free') => {
    setRoom('moving');
    const easing = Easing.out(Easing.cubic);
    Animated.timing(height, { toValue, duration: COLLAPSE_MS, easing, useNativeDriver: false }).start(
      ({ finished }) => finished && setRoom(end),
    );
  };
  const toggle = () => {
    setOpen(!isOpen);
    if (room === 'closed') return; // the animation starts once the whole height is known
    if (room === 'free') height.setValue(wholeHeight.current);
    if (isOpen) moveTo(Math.min(closedHeight, wholeHeight.current), 'closed');
    else moveTo(wholeHeight.current, 'free');
  };
  const onFullHeight = (whole: number) => {
    wholeHeight.current = whole;
    if (!isOpen || room === 'free') return;
    if (room === 'closed') height.setValue(Math.min(closedHeight, whole));
    moveTo(whole, 'free');
  };
  return {
    isOpen,
    /** The whole text is rendered, also while it collapses. */
    isWhole: isOpen || room !== 'closed',
    heightStyle: room === 'closed' ? { maxHeight: closedHeight } : room === 'moving' ? { height } : null,
    toggle,
    onFullHeight,
  };
}
