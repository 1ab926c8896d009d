import Feather from '@expo/vector-icons/Feather';
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { GestureDetector, usePanGesture } from 'react-native-gesture-handler';
import Animated, {
  interpolate,
  type SharedValue,
  useAnimatedStyle,
  useDerivedValue,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { useStore } from 'zustand';
import { accessibleButtonProps } from '@/ui/accessible-button-props';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CANCEL_DISTANCE, LOCK_DISTANCE, useIsRecording, type VoiceRecorder } from './use-voice-recorder';

const RECORDING_SCALE = 3;
const MIC_RECORDING_SHIFT_X = -14;
/** How far the lock rises, a little less than the finger. */
const LOCK_LIFT = LOCK_DISTANCE - 28;
/** Recorded levels that the animation treats as silence and as full volume. */
const SILENCE_DB = -50;
const FULL_VOLUME_DB = -10;
const GROWTH_TIMING = { duration: 150 };
const LEVEL_TIMING = { duration: 220 };

/** Records while held. Sliding left cancels, sliding up locks. Rendered over the send button's position. */
export function Microphone({ voice }: { voice: VoiceRecorder }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const isRecording = useIsRecording(voice);
  const isHeld = useStore(voice.store, (state) => state.isHeld);
  const { left, up } = voice.slide;
  const growth = useSharedValue(0);
  const level = useVoiceLevel(voice);
  useEffect(() => {
    growth.set(withTiming(isHeld ? 1 : 0, GROWTH_TIMING));
  }, [isHeld, growth]);

  // A call locks the recording and unmounts the button under the finger: the gesture's end is not reported.
  useEffect(
    () => () => {
      left.set(0);
      up.set(0);
    },
    [left, up],
  );

  const { beginHold, finishHold } = voice;
  const pan = usePanGesture({
    minDistance: 0,
    onBegin: () => {
      'worklet';
      scheduleOnRN(beginHold);
    },
    onUpdate: ({ translationX, translationY }) => {
      'worklet';
      left.set(Math.max(-CANCEL_DISTANCE, Math.min(0, translationX)));
      up.set(Math.max(-LOCK_DISTANCE, Math.min(0, translationY)));
    },
    onFinalize: () => {
      'worklet';
      const cancelled = left.get() <= -CANCEL_DISTANCE;
      const locked = !cancelled && up.get() <= -LOCK_DISTANCE;
      left.set(withTiming(0));
      up.set(withTiming(0));
      scheduleOnRN(finishHold, { cancelled, locked });
    },
  });

  const positionStyle = useAnimatedStyle(() => ({
    transform: [
      { translateX: growth.get() * MIC_RECORDING_SHIFT_X + left.get() },
      { translateY: up.get() },
      { scale: 1 + growth.get() * (RECORDING_SCALE - 1) },
    ],
  }));
  const buttonStyle = useAnimatedStyle(() => ({ transform: [{ scale: 1 + level.get() * 0.18 }] }));

  return (
    <>
      {isRecording ? <LockHint up={up} /> : null}
      {/* Focus a view that does not grow: browsers scroll to a focused element that extends beyond the window. */}
      <View
        style={styles.layer}
        {...accessibleButtonProps('Записать голосовое сообщение', voice.startLocked)}
      >
        <GestureDetector gesture={pan}>
          <Animated.View style={positionStyle}>
            {isRecording ? (
              <>
                <Halo level={level} opacity={[0.15, 0.25]} scale={[1.3, 2.6]} />
                <Halo level={level} opacity={[0.3, 0.45]} scale={[1.15, 1.9]} />
              </>
            ) : null}
            <Animated.View style={[styles.button, isRecording && styles.recording, buttonStyle]}>
              <Feather name="mic" size={18} color={colors.onAccent} />
            </Animated.View>
          </Animated.View>
        </GestureDetector>
      </View>
    </>
  );
}

/** Returns the volume of the recording, from 0 to 1. */
function useVoiceLevel({ store }: VoiceRecorder): SharedValue<number> {
  const level = useSharedValue(0);
  useEffect(
    () =>
      store.subscribe(({ db }, previous) => {
        if (db === previous.db) return;
        const volume = ((db ?? SILENCE_DB) - SILENCE_DB) / (FULL_VOLUME_DB - SILENCE_DB);
        const target = Math.min(1, Math.max(0, volume));
        level.set(withTiming(target * target, LEVEL_TIMING));
      }),
    [store, level],
  );
  return level;
}

interface HaloProps {
  level: SharedValue<number>;
  /** At silence, and at full volume. */
  opacity: [number, number];
  scale: [number, number];
}

function Halo({ level, opacity, scale }: HaloProps) {
  const styles = useStyles();
  const haloStyle = useAnimatedStyle(() => ({
    opacity: interpolate(level.get(), [0, 1], opacity),
    transform: [{ scale: interpolate(level.get(), [0, 1], scale) }],
  }));
  return <Animated.View style={[styles.halo, haloStyle]} />;
}

/** A lock that rises with the finger and fills in as it approaches the locking distance. */
function LockHint({ up }: { up: SharedValue<number> }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const progress = useDerivedValue(() => -up.get() / LOCK_DISTANCE);
  const lift = useAnimatedStyle(() => ({ transform: [{ translateY: -progress.get() * LOCK_LIFT }] }));
  const fill = useAnimatedStyle(() => ({ opacity: progress.get() }));
  const chevron = useAnimatedStyle(() => ({ opacity: 1 - progress.get() }));
  return (
    <Animated.View style={[styles.lock, lift]}>
      <Animated.View style={[styles.lockFill, fill]} />
      <Feather name="lock" size={14} color={colors.text} />
      <Animated.View style={chevron}>
        <Feather name="chevron-up" size={14} color={colors.textSecondary} />
      </Animated.View>
    </Animated.View>
  );
}

const CIRCLE = { width: 36, height: 36, borderRadius: 18 };

const useStyles = makeStyles((colors) => ({
  layer: { position: 'absolute', right: 4, bottom: 4, ...CIRCLE, zIndex: 2 },
  button: { ...CIRCLE, alignItems: 'center', justifyContent: 'center', backgroundColor: colors.accent },
  recording: { backgroundColor: colors.danger },
  halo: { ...StyleSheet.absoluteFill, ...CIRCLE, backgroundColor: colors.danger, pointerEvents: 'none' },
  lock: {
    position: 'absolute',
    right: 8,
    bottom: 112,
    width: 30,
    height: 46,
    zIndex: 3,
    alignItems: 'center',
    justifyContent: 'space-evenly',
    overflow: 'hidden',
    borderRadius: 15,
    backgroundColor: colors.surfaceElevated,
    pointerEvents: 'none',
  },
  lockFill: { ...StyleSheet.absoluteFill, backgroundColor: colors.danger },
}));
