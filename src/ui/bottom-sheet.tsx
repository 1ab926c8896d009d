import { LinearGradient } from 'expo-linear-gradient';
import { type ReactNode, useEffect, useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { scheduleOnRN } from 'react-native-worklets';
import { ModalWindow } from './modal-window';
import { translucent } from './theme/palettes';
import { useTheme } from './theme/use-theme';
import { useWideLayout } from './wide-layout';

export interface SheetModalProps {
  visible: boolean;
  /** Called for the back button or Escape. */
  onRequestClose: () => void;
  /** The sheet and the area around it, where a tap closes the sheet. */
  children: ReactNode;
}

/** Slides a sheet in and out over the dimmed window. Keep it rendered and toggle `visible`. */
export function SheetModal({ visible, onRequestClose, children }: SheetModalProps) {
  const { height } = useWindowDimensions();
  const [mounted, setMounted] = useState(visible);
  if (visible && !mounted) setMounted(true);
  const progress = useSharedValue(0);

  useEffect(() => {
    if (visible) {
      progress.set(0);
      progress.set(withTiming(1, { duration: 240, easing: Easing.out(Easing.cubic) }));
      return;
    }
    const unmount = (finished?: boolean) => {
      'worklet';
      if (finished) scheduleOnRN(setMounted, false);
    };
    progress.set(withTiming(0, { duration: 200, easing: Easing.in(Easing.cubic) }, unmount));
  }, [visible, progress]);

  const dimStyle = useAnimatedStyle(() => ({ opacity: progress.get() }));
  const slideStyle = useAnimatedStyle(() => ({
    transform: [{ translateY: height * (1 - progress.get()) }],
  }));

  if (!mounted) return null;
  return (
    <ModalWindow label={null} onRequestClose={onRequestClose}>
      <GestureHandlerRootView style={styles.fill}>
        <Animated.View style={[styles.dim, dimStyle]} />
        <Animated.View style={[styles.fill, slideStyle]}>{children}</Animated.View>
      </GestureHandlerRootView>
    </ModalWindow>
  );
}

const FADE_ABOVE_INSET = 18;
const FADE_STRENGTH = 0.7;
/** Eases in and out. */
const FADE_STEPS = [0, 0.2, 0.4, 0.6, 0.8, 1].map((t) => ({ at: t, strength: 3 * t ** 2 - 2 * t ** 3 }));

/** Fades out content that scrolls under the system's navigation bar. Last child of a screen. */
export function BottomNavScrim() {
  const { colors } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const isWide = useWideLayout();
  if (isWide || bottom <= 0) return null;

  const height = bottom + FADE_ABOVE_INSET;
  const solidFrom = Math.min((FADE_ABOVE_INSET + bottom / 2) / height, 1);
  const steps = [
    ...FADE_STEPS.map(({ at, strength }) => ({ at: at * solidFrom, strength })),
    { at: 1, strength: 1 },
  ];
  const stepColors = steps.map(({ strength }) => translucent(colors.background, FADE_STRENGTH * strength));
  return (
    <View style={[styles.scrim, { height }]}>
      <LinearGradient
        style={styles.fill}
        colors={stepColors as [string, string, ...string[]]}
        locations={steps.map(({ at }) => at) as [number, number, ...number[]]}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  dim: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0,0,0,0.5)', pointerEvents: 'none' },
  scrim: { position: 'absolute', left: 0, right: 0, bottom: 0, zIndex: 5, pointerEvents: 'none' },
});
