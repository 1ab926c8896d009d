import { usePathname } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { Keyboard, type LayoutChangeEvent, StyleSheet, type TextInputInstance, View } from 'react-native';
import { useReanimatedKeyboardAnimation } from 'react-native-keyboard-controller';
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useFeedStore } from '@/store/feed-store';
import { useBackPress } from '@/ui/back-press';
import { Backdrop } from '@/ui/backdrop';
import { CoverableArea } from '@/ui/cover';
import { inertRef } from '@/ui/inert-ref';
import { makeStyles } from '@/ui/theme/make-styles';
import { ComposerBody } from './composer-body';
import { ComposerWindows } from './composer-windows';
import { onAppInactive } from './on-app-inactive';
import { composerLifecycle } from './recording';

const SLIDE = { duration: 240, easing: Easing.out(Easing.cubic) };
/** The sheet has settled by then: a keyboard that opens during the animation makes it stutter. */
const FOCUS_DELAY_MS = 280;
const INITIAL_HEIGHT = 160;
/** Extra distance to the hidden sheet, in addition to its height. */
const HIDDEN_EXTRA_OFFSET = 40;

/** Sheet for a post or a reply. Slides in from the bottom, or from under the header. */
export function ComposerSheet({ atTop }: { atTop: boolean }) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const input = useRef<TextInputInstance>(null);
  const { mode, target, nonce } = useFeedStore((state) => state.composer);
  const isShown = useSheetLifecycle();
  const isOnScreen = useIsOnScreen(isShown);
  const { slide, measure } = useSlide(isShown, atTop);
  const close = () => useFeedStore.getState().hideComposer();
  useBackPress(isShown, close);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each opening shows the keyboard
  useEffect(() => {
    if (!isShown) return;
    const timer = setTimeout(() => input.current?.focus(), FOCUS_DELAY_MS);
    return () => clearTimeout(timer);
  }, [isShown, nonce]);
  useEffect(() => {
    if (isShown) return () => Keyboard.dismiss();
  }, [isShown]);

  return (
    <View style={styles.layer}>
      {isOnScreen ? <Backdrop onPress={close} /> : null}
      <Animated.View
        style={[
          styles.sheet,
          atTop ? styles.top : [styles.bottom, { paddingBottom: 10 + bottom }],
          { pointerEvents: isShown ? 'auto' : 'none' },
          slide,
        ]}
        onLayout={measure}
      >
        <View ref={inertRef(!isShown)} aria-hidden={!isShown}>
          <CoverableArea isCovered={!isShown}>
            <ComposerBody
              input={input}
              target={mode === 'reply' ? target : null}
              isShown={isShown}
              onClose={close}
            />
          </CoverableArea>
        </View>
      </Animated.View>
      <ComposerWindows />
    </View>
  );
}

/** Reports events to `composerLifecycle`, which decides when the sheet closes. Returns whether it is open. */
function useSheetLifecycle(): boolean {
  const { open, nonce } = useFeedStore((state) => state.composer);
  const isOnFeed = usePathname() === '/feed';
  const isShown = open && isOnFeed;
  useEffect(() => {
    if (!isOnFeed) return;
    composerLifecycle.update({ isOnFeed: true });
    return () => composerLifecycle.update({ isOnFeed: false });
  }, [isOnFeed]);
  useEffect(() => {
    composerLifecycle.update({ sheet: open ? { nonce } : null });
  }, [open, nonce]);
  useEffect(() => {
    const { setReplyOpen } = useFeedStore.getState();
    setReplyOpen(isShown);
    return () => setReplyOpen(false);
  }, [isShown]);
  useEffect(() => {
    const showListener = Keyboard.addListener('keyboardDidShow', composerLifecycle.keyboardShown);
    const hideListener = Keyboard.addListener('keyboardDidHide', composerLifecycle.keyboardHidden);
    const unsubscribe = onAppInactive(composerLifecycle.appBecameInactive);
    return () => {
      showListener.remove();
      hideListener.remove();
      unsubscribe();
    };
  }, []);
  return isShown;
}

/** Stays true while the sheet slides out: a second tap on its button must not reach the tabs below. */
function useIsOnScreen(isShown: boolean): boolean {
  const [isOnScreen, setOnScreen] = useState(isShown);
  if (isShown && !isOnScreen) setOnScreen(true);
  useEffect(() => {
    if (isShown) return;
    const timer = setTimeout(() => setOnScreen(false), SLIDE.duration);
    return () => clearTimeout(timer);
  }, [isShown]);
  return isOnScreen;
}

function useSlide(isShown: boolean, atTop: boolean) {
  const { bottom } = useSafeAreaInsets();
  const { height: keyboardOffset } = useReanimatedKeyboardAnimation(); // negative while the keyboard is open
  const height = useSharedValue(INITIAL_HEIGHT);
  const progress = useSharedValue(0);
  useEffect(() => {
    progress.set(withTiming(isShown ? 1 : 0, SLIDE));
  }, [isShown, progress]);
  const slide = useAnimatedStyle(() => {
    const hiddenOffset = (1 - progress.get()) * (height.get() + HIDDEN_EXTRA_OFFSET);
    const lift = Math.max(0, -keyboardOffset.get() - bottom) * progress.get();
    return { transform: [{ translateY: atTop ? -hiddenOffset : hiddenOffset - lift }] };
  });
  const measure = ({ nativeEvent }: LayoutChangeEvent) => height.set(nativeEvent.layout.height);
  return { slide, measure };
}

const useStyles = makeStyles((colors) => ({
  layer: { ...StyleSheet.absoluteFill, overflow: 'hidden', pointerEvents: 'box-none' },
  sheet: {
    position: 'absolute',
    right: 0,
    left: 0,
    padding: 10,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surface,
    boxShadow: '0 0 24px rgba(0,0,0,0.18)',
  },
  bottom: { bottom: 0, borderBottomWidth: 0, borderTopLeftRadius: 20, borderTopRightRadius: 20 },
  top: { top: 0, borderTopWidth: 0, borderBottomLeftRadius: 20, borderBottomRightRadius: 20 },
}));
