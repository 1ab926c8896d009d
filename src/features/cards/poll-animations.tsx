import { type ReactNode, useEffect, useRef, useState } from 'react';
import { type StyleProp, Text, type TextStyle, type ViewStyle } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withDelay, withTiming } from 'react-native-reanimated';

const BAR_ANIMATION_MS = 600;
const VOTER_ANIMATION_MS = 380;
const VOTER_STAGGER_MS = 70;
const VOTER_SLIDE_DISTANCE = 28;

interface PollPercentProps {
  value: number;
  suffix?: string;
  style?: StyleProp<TextStyle>;
}

/** Animated number: counts up from 0 at first, later from the last displayed value. */
export function PollPercent({ value, suffix = '%', style }: PollPercentProps) {
  const [displayed, setDisplayed] = useState(0);
  const latest = useRef(0);
  useEffect(() => {
    const start = latest.current;
    if (start === value) return;
    const startedAt = performance.now();
    const step = (now: number) => {
      const progress = Math.min(1, Math.max(0, now - startedAt) / BAR_ANIMATION_MS);
      const easedProgress = 1 - (1 - progress) ** 3;
      latest.current = Math.round(start + (value - start) * easedProgress);
      setDisplayed(latest.current);
      if (progress < 1) frame = requestAnimationFrame(step);
    };
    let frame = requestAnimationFrame(step);
    return () => cancelAnimationFrame(frame);
  }, [value]);
  return (
    <Text style={style} numberOfLines={1}>
      {displayed}
      {suffix}
    </Text>
  );
}

/** A `share` of 1 fills the bar. */
export function PollBarFill({ share, style }: { share: number; style: StyleProp<ViewStyle> }) {
  const width = useSharedValue(0);
  useEffect(() => width.set(withTiming(share, { duration: BAR_ANIMATION_MS })), [width, share]);
  const widthStyle = useAnimatedStyle(() => ({ width: `${width.get() * 100}%` }));
  return <Animated.View style={[style, widthStyle]} />;
}

interface PollVoterAvatarProps {
  /** Index among the voters of the option. */
  position: number;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

export function PollVoterAvatar({ position, style, children }: PollVoterAvatarProps) {
  const progress = useSharedValue(0);
  useEffect(
    () =>
      progress.set(withDelay(VOTER_STAGGER_MS * position, withTiming(1, { duration: VOTER_ANIMATION_MS }))),
    [progress, position],
  );
  const slideStyle = useAnimatedStyle(() => ({
    opacity: progress.get(),
    transform: [{ translateX: VOTER_SLIDE_DISTANCE * (1 - progress.get()) }],
  }));
  return <Animated.View style={[style, slideStyle]}>{children}</Animated.View>;
}
