import { type ReactNode, useEffect, useState } from 'react';
import { type StyleProp, StyleSheet, Text, type TextStyle, View } from 'react-native';
import Animated, {
  cancelAnimation,
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withSequence,
  withTiming,
} from 'react-native-reanimated';
import { AnimatedImage } from '@/ui/animated-image';
import { lazyComponent, NoFallback, useLazyValue } from '@/ui/lazy-component';
import { useReactionEffectRun } from './effects';
import { EmojiImage } from './emoji-image';
import { lazyReactionImages } from './lazy-images';
import type { ReactionEffectSpec } from './reaction-images';

const UniversalReactionEffect = lazyComponent(
  () => import('./universal-effect').then((file) => file.UniversalReactionEffect),
  NoFallback,
);
const UNIVERSAL_EFFECT_MS = 1150;
/** How long an effect stays after its animation has ended. */
const EFFECT_REST_MS = 100;
const EFFECT_SIZE = 120;
/** Size of an emoji's image, relative to its size as text. */
const IMAGE_SCALE = 1.25;

interface ReactionPillEmojiProps {
  /** Empty while the message has no id. */
  messageId: string;
  emoji: string;
  attachmentId?: string;
  size?: number;
  /** Applies when the emoji is rendered as text. */
  textStyle?: StyleProp<TextStyle>;
}

/**
 * Emoji of a reaction on a message. It is static until the reaction is new: then it plays once, with a burst
 * around it.
 */
export function ReactionPillEmoji(props: ReactionPillEmojiProps) {
  const { messageId, emoji, attachmentId, size = 16, textStyle } = props;
  const run = useReactionEffectRun(messageId, emoji, attachmentId);
  const images = useLazyValue(lazyReactionImages);
  const animations = images?.REACTION_ANIMATED_EMOJI[emoji];
  const imageSize = Math.round(size * IMAGE_SCALE);
  return (
    <View>
      <EmojiImage
        source={run > 0 ? animations?.pill : animations?.menu}
        isAnimated
        playing={run > 0}
        run={run}
        label={emoji}
        size={imageSize}
      >
        <ReactionTextEmoji emoji={emoji} textStyle={textStyle} run={run} />
      </EmojiImage>
      {run > 0 && images ? (
        <ReactionEffect key={run} emoji={emoji} spec={images.REACTION_EFFECTS[emoji]} imageSize={imageSize} />
      ) : null}
    </View>
  );
}

/** Effect above the pill, until it has played. */
function ReactionEffect({
  emoji,
  spec,
  imageSize,
}: {
  emoji: string;
  spec: ReactionEffectSpec | undefined;
  imageSize: number;
}) {
  const [hasEnded, setEnded] = useState(false);
  const duration = spec?.effectDurationMs ?? UNIVERSAL_EFFECT_MS;
  useEffect(() => {
    const timer = setTimeout(() => setEnded(true), duration + EFFECT_REST_MS);
    return () => clearTimeout(timer);
  }, [duration]);
  if (hasEnded) return null;
  if (!spec) return <UniversalReactionEffect emoji={emoji} />;

  const { effect, effectSize = EFFECT_SIZE } = spec;
  const inset = (imageSize - effectSize) / 2;
  const position = { left: inset, top: inset, width: effectSize, height: effectSize };
  return <AnimatedImage source={effect} playing run={1} style={[styles.effect, position]} />;
}

interface ReactionTextEmojiProps {
  emoji: string;
  textStyle?: StyleProp<TextStyle>;
  run?: number;
}

export function ReactionTextEmoji({ emoji, textStyle, run = 0 }: ReactionTextEmojiProps) {
  const text = <Text style={textStyle}>{emoji}</Text>;
  return run > 0 ? <ReactionMotion run={run}>{text}</ReactionMotion> : text;
}

/** Pulses three times for every run. */
export function ReactionMotion({ run, children }: { run: number; children: ReactNode }) {
  const scale = useSharedValue(1);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each run starts from the beginning
  useEffect(() => {
    const animateTo = (value: number, duration: number) =>
      withTiming(value, { duration, easing: Easing.inOut(Easing.quad) });
    scale.set(withRepeat(withSequence(animateTo(1.17, 260), animateTo(0.96, 240), animateTo(1, 340)), 3));
    return () => {
      cancelAnimation(scale);
      scale.set(1);
    };
  }, [run, scale]);
  const pulseStyle = useAnimatedStyle(() => ({ transform: [{ scale: scale.get() }] }));
  return <Animated.View style={pulseStyle}>{children}</Animated.View>;
}

const styles = StyleSheet.create({
  effect: { position: 'absolute', zIndex: 1, pointerEvents: 'none' },
});
