import { useRef, useState } from 'react';
import { Animated, Easing } from 'react-native';

const ANIMATION_MS = 260;

/**
 * Expands and collapses a text of which only the start is shown at first. Its height changes within the
 * list's normal layout; once expanded, the text takes its natural height.
 */
export function useExpandableText(collapsedHeight: number) {
  const [isOpen, setOpen] = useState(false);
  const [phase, setPhase] = useState<'collapsed' | 'animating' | 'expanded'>('collapsed');
  const [height] = useState(() => new Animated.Value(0));
  /** Height of the whole text; 0 until it has been rendered. */
  const fullHeight = useRef(0);

  const animateTo = (toValue: number, endPhase: 'collapsed' | 'expanded') => {
    setPhase('animating');
    const easing = Easing.out(Easing.cubic);
    Animated.timing(height, { toValue, duration: ANIMATION_MS, easing, useNativeDriver: false }).start(
      ({ finished }) => finished && setPhase(endPhase),
    );
  };
  const toggle = () => {
    setOpen(!isOpen);
    if (phase === 'collapsed') return; // the animation starts once the whole height is known
    if (phase === 'expanded') height.setValue(fullHeight.current);
    if (isOpen) animateTo(Math.min(collapsedHeight, fullHeight.current), 'collapsed');
    else animateTo(fullHeight.current, 'expanded');
  };
  const onFullHeight = (measuredHeight: number) => {
    fullHeight.current = measuredHeight;
    if (!isOpen || phase === 'expanded') return;
    if (phase === 'collapsed') height.setValue(Math.min(collapsedHeight, measuredHeight));
    animateTo(measuredHeight, 'expanded');
  };
  const heightStyles = { collapsed: { maxHeight: collapsedHeight }, animating: { height }, expanded: null };
  return {
    isOpen,
    /** The text is open, or still collapsing. */
    needsFullText: isOpen || phase !== 'collapsed',
    heightStyle: heightStyles[phase],
    toggle,
    onFullHeight,
  };
}
