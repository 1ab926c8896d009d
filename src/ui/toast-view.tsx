import { useEffect } from 'react';
import { Text, View } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { scheduleOnRN } from 'react-native-worklets';
import { useMediaToastStore } from '@/store/media-toast-store';
import { makeStyles } from './theme/make-styles';
import { TopLayer } from './top-layer';

const FADE_MS = 200;
/** From the start of the fade-in to the start of the fade-out. */
const DISPLAY_MS = 2200;

/**
 * Shows the toast store's message for a moment. Used once, at the root of the window. Messages may name
 * people, so none is displayed while the app is locked.
 */
export function MediaToast({ isLocked }: { isLocked: boolean }) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const { message, hide } = useMediaToastStore();
  const opacity = useSharedValue(0);

  useEffect(() => {
    if (message === null) return;
    opacity.set(0);
    opacity.set(withTiming(1, { duration: FADE_MS }));
    const finish = () => {
      // The next message may have arrived while this one was fading out.
      if (useMediaToastStore.getState().message === message) hide();
    };
    const timer = setTimeout(() => {
      const onFadeOut = (finished?: boolean) => {
        'worklet';
        if (finished) scheduleOnRN(finish);
      };
      opacity.set(withTiming(0, { duration: FADE_MS }, onFadeOut));
    }, DISPLAY_MS);
    return () => clearTimeout(timer);
  }, [message, hide, opacity]);

  const fadeStyle = useAnimatedStyle(() => ({ opacity: opacity.get() }));
  return (
    <TopLayer>
      <View
        style={[styles.container, { bottom: bottom + 24 }]}
        role="status"
        accessibilityLiveRegion="polite"
      >
        {message === null || isLocked ? null : (
          <Animated.View style={[styles.card, fadeStyle]}>
            <Text style={styles.text} numberOfLines={2}>
              {message}
            </Text>
          </Animated.View>
        )}
      </View>
    </TopLayer>
  );
}

const useStyles = makeStyles((colors) => ({
  container: {
    position: 'absolute',
    left: 16,
    right: 16,
    zIndex: 1600,
    alignItems: 'center',
    pointerEvents: 'none',
  },
  card: {
    width: '100%',
    maxWidth: 480,
    paddingHorizontal: 18,
    paddingVertical: 12,
    borderRadius: 14,
    backgroundColor: colors.surfaceElevated,
    boxShadow: '0 6px 24px rgba(0,0,0,0.22)',
  },
  text: { color: colors.text, fontSize: 14, lineHeight: 19, textAlign: 'center' },
}));
