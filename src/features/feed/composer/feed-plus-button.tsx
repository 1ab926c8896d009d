import Feather from '@expo/vector-icons/Feather';
import { usePathname } from 'expo-router';
import { useEffect } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import Svg, { Path } from 'react-native-svg';
import { useFeedStore } from '@/store/feed-store';
import { hitArea } from '@/ui/hit-area';
import { inertRef } from '@/ui/inert-ref';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

const BUMP_WIDTH = 150;
const BUMP_HEIGHT = 22;
const BUTTON_SIZE = 38;
/** Width of the tab bar's rounded corners, where its top edge has no line. */
const EDGE_INSET = 20;
const RISE = { duration: 260, easing: Easing.out(Easing.cubic) };

const getBumpPath = (base: number) =>
  `M0 ${base} C38 ${base} 46 1 ${BUMP_WIDTH / 2} 1 C104 1 112 ${base} ${BUMP_WIDTH} ${base}`;

interface FeedPlusButtonProps {
  /** Distance from the bottom of the screen to the top edge of the tab bar. */
  barHeight: number;
}

/** Rises out of the tab bar while the feed is open, and starts a new post. */
export function FeedPlusButton({ barHeight }: FeedPlusButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const isOnFeed = usePathname() === '/feed';
  const isVisible = useFeedStore(({ replyOpen }) => !replyOpen) && isOnFeed;
  const { bumpStyle, buttonStyle } = useRiseAnimation(isVisible);
  return (
    <View style={styles.layer}>
      <View style={[styles.edge, { bottom: barHeight - 1 }]}>
        <View style={styles.line} />
        <View style={styles.gap} />
        <View style={styles.line} />
      </View>
      <Animated.View style={[styles.bump, { bottom: barHeight - 1 }, bumpStyle]}>
        <Svg aria-hidden width={BUMP_WIDTH} height={BUMP_HEIGHT}>
          <Path d={`${getBumpPath(BUMP_HEIGHT)} Z`} fill={colors.tabBarBackgroundTranslucent} />
          <Path d={getBumpPath(BUMP_HEIGHT - 0.5)} fill="none" stroke={colors.border} strokeWidth={1} />
        </Svg>
      </Animated.View>
      <Animated.View
        style={[
          styles.buttonContainer,
          { bottom: barHeight - 2, pointerEvents: isVisible ? 'auto' : 'none' },
          buttonStyle,
        ]}
      >
        <View ref={inertRef(!isVisible)} aria-hidden={!isVisible}>
          <Pressable
            {...hitArea(8)}
            accessibilityRole="button"
            accessibilityLabel="Новая запись в ленту"
            style={({ pressed }) => [styles.button, pressed && styles.pressed]}
            onPress={() => useFeedStore.getState().openPostComposer()}
          >
            <Feather name="plus" size={22} color={colors.accent} />
          </Pressable>
        </View>
      </Animated.View>
    </View>
  );
}

function useRiseAnimation(isVisible: boolean) {
  const progress = useSharedValue(0);
  useEffect(() => {
    progress.set(withTiming(isVisible ? 1 : 0, RISE));
  }, [isVisible, progress]);
  /** The bump grows upwards from the edge of the tab bar. */
  const bumpStyle = useAnimatedStyle(() => ({
    transform: [{ translateY: ((1 - progress.get()) * BUMP_HEIGHT) / 2 }, { scaleY: progress.get() }],
  }));
  const buttonStyle = useAnimatedStyle(() => ({
    opacity: progress.get(),
    transform: [
      { translateY: (1 - progress.get()) * (BUTTON_SIZE + 6) },
      { scale: 0.6 + 0.4 * progress.get() },
    ],
  }));
  return { bumpStyle, buttonStyle };
}

const useStyles = makeStyles((colors) => ({
  layer: { ...StyleSheet.absoluteFill, alignItems: 'center', pointerEvents: 'box-none' },
  edge: {
    position: 'absolute',
    right: EDGE_INSET,
    left: EDGE_INSET,
    flexDirection: 'row',
    height: 1,
    pointerEvents: 'none',
  },
  line: { flex: 1, backgroundColor: colors.border },
  gap: { width: BUMP_WIDTH },
  bump: { position: 'absolute', width: BUMP_WIDTH, height: BUMP_HEIGHT, pointerEvents: 'none' },
  buttonContainer: { position: 'absolute' },
  button: {
    width: BUTTON_SIZE,
    height: BUTTON_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1.5,
    borderColor: colors.accent,
    borderRadius: BUTTON_SIZE / 2,
    backgroundColor: colors.surfaceElevated,
  },
  pressed: { opacity: 0.8, transform: [{ scale: 0.96 }] },
}));
