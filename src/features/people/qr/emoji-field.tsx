import { Image } from 'expo-image';
import { memo, useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import Animated, { type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { LOCAL_NOTO_EMOJI } from '@/features/emoji/noto-images';
import { buildEmojiSeeds, type EmojiSeed, projectEmoji } from './emoji-wallpaper';

interface FieldProps {
  width: number;
  height: number;
  /** How far the wallpaper has been dragged. */
  offsetX: SharedValue<number>;
  offsetY: SharedValue<number>;
}

/** Emoji behind the card. They follow the finger without being re-rendered. */
export const EmojiField = memo(function EmojiField({
  emojis,
  ...field
}: FieldProps & { emojis: readonly string[] }) {
  const seeds = useMemo(
    () => buildEmojiSeeds(emojis, field.width, field.height),
    [emojis, field.width, field.height],
  );
  return (
    <View style={styles.field} aria-hidden>
      {seeds.map((seed) => (
        <FieldEmoji key={seed.key} seed={seed} {...field} />
      ))}
    </View>
  );
});

function FieldEmoji({ seed, width, height, offsetX, offsetY }: FieldProps & { seed: EmojiSeed }) {
  const { baseX, baseY, size, emoji } = seed;
  const emojiStyle = useAnimatedStyle(() => {
    const { x, y, scale, opacity } = projectEmoji(baseX, baseY, offsetX.get(), offsetY.get(), width, height);
    return {
      opacity,
      transform: [{ translateX: x - size / 2 }, { translateY: y - size / 2 }, { scale }],
    };
  });
  return (
    <Animated.View style={[styles.emoji, { width: size, height: size }, emojiStyle]}>
      <Image source={LOCAL_NOTO_EMOJI[emoji]} style={styles.picture} accessible={false} />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  field: { ...StyleSheet.absoluteFill, overflow: 'hidden', pointerEvents: 'none' },
  emoji: { position: 'absolute', top: 0, left: 0 },
  picture: { width: '100%', height: '100%' },
});
