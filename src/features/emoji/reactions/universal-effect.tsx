import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { type BurstKind, findBurstKind } from './burst-kind';

const SIZE = 120;
const PARTICLES = [0, 1, 2, 3, 4, 5];
const PARTICLE_MS = 1150;
const ORBIT_MS = 1900;
const ORBIT_POSITIONS = [
  { left: 18, top: 0 },
  { left: 36, top: 18 },
  { left: 18, top: 36 },
  { left: 0, top: 18 },
];

/** Burst for reactions without an effect of their own. */
export function UniversalReactionEffect({ emoji }: { emoji: string }) {
  const kind = findBurstKind(emoji);
  return (
    <View style={styles.burst} aria-hidden importantForAccessibility="no-hide-descendants">
      <Orbit kind={kind} />
      {PARTICLES.map((index) => (
        <Particle key={index} kind={kind} index={index} />
      ))}
    </View>
  );
}

/** Animates from 0 to 1, once. */
function useProgress(duration: number) {
  const progress = useSharedValue(0);
  useEffect(() => {
    progress.set(withTiming(1, { duration, easing: Easing.inOut(Easing.quad) }));
  }, [progress, duration]);
  return progress;
}

function Particle({ kind, index }: { kind: BurstKind; index: number }) {
  const variant = index % 2 ? 1 : 0;
  const degrees = (360 / PARTICLES.length) * index - 90; // the first one flies up
  const angle = (degrees * Math.PI) / 180;
  const distance = variant ? 48 : 35;
  const progress = useProgress(PARTICLE_MS);
  const particleStyle = useAnimatedStyle(() => {
    const fraction = progress.get();
    return {
      opacity: Math.min(1, 6 * fraction) * (1 - fraction),
      transform: [
        { translateX: Math.cos(angle) * distance * fraction },
        { translateY: Math.sin(angle) * distance * fraction + 12 * fraction ** 2 },
        { scale: 0.5 + 0.7 * Math.sin(Math.PI * fraction) },
      ],
    };
  });
  const glyphStyle = { color: kind.colors[variant], fontSize: kind.size };
  return (
    <Animated.View style={[styles.particle, particleStyle]}>
      <Text style={[styles.glyph, glyphStyle]}>{kind.glyphs[variant]}</Text>
    </Animated.View>
  );
}

function Orbit({ kind }: { kind: BurstKind }) {
  const progress = useProgress(ORBIT_MS);
  const orbitStyle = useAnimatedStyle(() => {
    const fraction = progress.get();
    return {
      opacity: Math.min(1, 8 * fraction) * (1 - fraction),
      transform: [{ rotate: `${540 * fraction}deg` }, { scale: 0.75 + 0.3 * fraction }],
    };
  });
  return (
    <Animated.View style={[styles.orbit, orbitStyle]}>
      {ORBIT_POSITIONS.map((position, index) => (
        <Text
          key={`${position.left} ${position.top}`}
          style={[styles.star, position, { color: kind.colors[index % 2 ? 1 : 0] }]}
        >
          ✦
        </Text>
      ))}
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  burst: { position: 'absolute', left: -50, top: -50, width: SIZE, height: SIZE, pointerEvents: 'none' },
  particle: { position: 'absolute', left: 51, top: 51 },
  glyph: { lineHeight: 18 },
  orbit: { position: 'absolute', left: 37, top: 37, width: 46, height: 46 },
  star: { position: 'absolute', fontSize: 11 },
});
