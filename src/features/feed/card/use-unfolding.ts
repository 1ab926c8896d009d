import { useRef, useState } from 'react';
import { Animated, Easing } from 'react-native';

const FOLD_MS = 260;

/**
 * Opens and closes a text of which only the beginning is shown at first. Its room grows and shrinks in the list's
 * normal flow; at rest an opened text is as high as it wants to be.
 */
export function useUnfolding(closedHeight: number) {
  const [isOpen, setOpen] = useState(false);
  /** The room of the beginning, one that is changing, or as much as is needed. */
  const [room, setRoom] = useState<'closed' | 'moving' | 'free'>('closed');
  const [height] = useState(() => new Animated.Value(0));
  /** Of the whole text; 0 while that was not drawn. */
  const wholeHeight = useRef(0);

  const moveTo = (toValue: number, end: 'closed' | 'free') => {
    setRoom('moving');
    const easing = Easing.out(Easing.cubic);
    Animated.timing(height, { toValue, duration: FOLD_MS, easing, useNativeDriver: false }).start(
      ({ finished }) => finished && setRoom(end),
    );
  };
  const toggle = () => {
    setOpen(!isOpen);
    if (room === 'closed') return; // it moves once it is known how far
    if (room === 'free') height.setValue(wholeHeight.current);
    if (isOpen) moveTo(Math.min(closedHeight, wholeHeight.current), 'closed');
    else moveTo(wholeHeight.current, 'free');
  };
  const onWholeHeight = (whole: number) => {
    wholeHeight.current = whole;
    if (!isOpen || room === 'free') return;
    if (room === 'closed') height.setValue(Math.min(closedHeight, whole));
    moveTo(whole, 'free');
  };
  return {
    isOpen,
    /** The whole text is drawn: also while it closes. */
    isWhole: isOpen || room !== 'closed',
    roomStyle: room === 'closed' ? { maxHeight: closedHeight } : room === 'moving' ? { height } : null,
    toggle,
    onWholeHeight,
  };
}
