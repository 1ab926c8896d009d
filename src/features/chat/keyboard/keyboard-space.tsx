import { useEffect, useEffectEvent, useImperativeHandle, useRef, useState } from 'react';
import { useWindowDimensions } from 'react-native';
import {
  KeyboardEvents,
  useKeyboardHandler,
  useKeyboardState,
  useReanimatedKeyboardAnimation,
} from 'react-native-keyboard-controller';
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { getAppState, onAppStateChange } from '@/platform/app-state';
import { getImeHeight } from '@/platform/ime-height';
import { isOver } from '@/tools/is-over';
import { makeStyles } from '@/ui/theme/make-styles';
import {
  getDefaultPanelHeight,
  getExpandedPanelHeight,
  type KeyboardSpaceProps,
} from './keyboard-space-props';

const GROW_MS = 260;
/** The keyboard opens within this time after a touch of the input. */
const TOUCH_MS = 700;
/** Right after a return to the app, the system's reports about the keyboard are unreliable. */
const RETURN_MS = 700;
const CHECK_DELAYS_AFTER_RETURN_MS = [0, 150, 400, 800, 1500];
/** Holds the space of the panel until the keyboard fills it. */
const KEYBOARD_SETTLE_MS = 350;
/** How long the space is held without a keyboard: with a hardware keyboard, none appears on screen. */
const KEYBOARD_TIMEOUT_MS = 1000;

/** The panel is as high as the highest keyboard since the app started. */
let highestKeyboardHeight = 0;

export function usePanelHeight(): number {
  const window = useWindowDimensions();
  const keyboardHeight = useKeyboardState((state) => state.height);
  useEffect(() => {
    highestKeyboardHeight = Math.max(highestKeyboardHeight, keyboardHeight);
  }, [keyboardHeight]);
  return Math.max(highestKeyboardHeight, keyboardHeight) || getDefaultPanelHeight(window.height);
}

/** Lifts the composer bar with the keyboard, frame by frame, and contains the emoji panel. */
export function KeyboardSpace(props: KeyboardSpaceProps) {
  const { ref, barHeight, panelHeight, isInputFocused, isPanelOpen, isExpanded, children } = props;
  const { isKeyboardReplaced = false } = props;
  const styles = useStyles();
  const window = useWindowDimensions();
  const { top, bottom } = useSafeAreaInsets();
  const { height: keyboardOffset } = useReanimatedKeyboardAnimation();
  const isSwitching = useIsSwitchingToKeyboard(isPanelOpen, isKeyboardReplaced, isInputFocused);
  const isReserved = isSwitching || isPanelOpen || isKeyboardReplaced;
  const { isStale, clearStale } = useStaleKeyboardHeight(props, keyboardOffset);
  useKeyboardDismissed(isInputFocused, props.onKeyboardHidden);

  // The focus event arrives only after the keyboard has started to move.
  const touchedAt = useSharedValue(0);
  const opensForInput = useSharedValue(false);
  useKeyboardHandler({
    onStart: ({ height }) => {
      'worklet';
      // biome-ignore lint/plugin: the UI thread cannot call `isOver`, and each touch resets the time
      opensForInput.set(height > 0 && Date.now() - touchedAt.get() < TOUCH_MS);
    },
    onEnd: () => {
      'worklet';
      opensForInput.set(false);
    },
  });
  useImperativeHandle(ref, () => ({
    recordInputTouch() {
      touchedAt.set(Date.now());
      clearStale();
    },
  }));

  const growth = useSharedValue(0);
  useEffect(() => {
    growth.set(isPanelOpen ? withTiming(isExpanded ? 1 : 0, { duration: GROW_MS }) : 0);
  }, [growth, isPanelOpen, isExpanded]);

  const expandedHeight = getExpandedPanelHeight(window.height, top, barHeight);
  const heightStyle = useAnimatedStyle(() => {
    const keyboardHeight = -keyboardOffset.get();
    const followsKeyboard = (isInputFocused || opensForInput.get()) && !isStale;
    const coveredHeight = followsKeyboard ? keyboardHeight : 0;
    const reservedHeight = isReserved ? Math.max(keyboardHeight, panelHeight) : coveredHeight;
    return {
      height: Math.max(bottom, reservedHeight + growth.get() * Math.max(0, expandedHeight - reservedHeight)),
    };
  });
  return (
    <Animated.View style={[isReserved && styles.reserved, heightStyle]}>
      {isPanelOpen ? children : null}
    </Animated.View>
  );
}

/** Returns true from when the panel or a menu closes for the keyboard until the keyboard is in place. */
function useIsSwitchingToKeyboard(
  isPanelOpen: boolean,
  isKeyboardReplaced: boolean,
  isInputFocused: boolean,
): boolean {
  const hasKeyboard = useKeyboardState((state) => state.isVisible);
  const [previous, setPrevious] = useState({ isPanelOpen, isKeyboardReplaced });
  const [isSwitching, setSwitching] = useState(false);
  if (previous.isPanelOpen !== isPanelOpen || previous.isKeyboardReplaced !== isKeyboardReplaced) {
    setPrevious({ isPanelOpen, isKeyboardReplaced });
    setSwitching(!isPanelOpen && !isKeyboardReplaced && (isInputFocused || previous.isKeyboardReplaced));
  }
  useEffect(() => {
    if (!isSwitching) return;
    const timer = setTimeout(
      () => setSwitching(false),
      hasKeyboard ? KEYBOARD_SETTLE_MS : KEYBOARD_TIMEOUT_MS,
    );
    return () => clearTimeout(timer);
  }, [isSwitching, hasKeyboard]);
  return isSwitching;
}

/** The back button closes the keyboard but leaves the focus in the input. */
function useKeyboardDismissed(isInputFocused: boolean, onKeyboardHidden: () => void) {
  const hasKeyboard = useKeyboardState((state) => state.isVisible);
  const hadKeyboard = useRef(false);
  const notify = useEffectEvent(onKeyboardHidden);
  useEffect(() => {
    if (isInputFocused && hadKeyboard.current && !hasKeyboard && getAppState() === 'active') notify();
    hadKeyboard.current = isInputFocused && hasKeyboard;
  }, [isInputFocused, hasKeyboard]);
}

type KeyboardOffset = ReturnType<typeof useReanimatedKeyboardAnimation>['height'];

/** While the app is in the background, the system may close the keyboard without reporting it. */
function useStaleKeyboardHeight(
  { isPanelOpen, isInputFocused, onReturn }: KeyboardSpaceProps,
  offset: KeyboardOffset,
) {
  const [isStale, setStale] = useState(false);
  const returnedAt = useRef(0);
  const clearStale = () => {
    if (isOver(returnedAt.current, RETURN_MS)) setStale(false);
  };
  const clearStaleOnFocus = useEffectEvent(clearStale);
  useEffect(() => {
    if (isInputFocused) clearStaleOnFocus();
  }, [isInputFocused]);

  const notifyReturn = useEffectEvent(onReturn);
  useEffect(() => {
    let timers: ReturnType<typeof setTimeout>[] = [];
    let isCancelled = false;
    const clearTimers = () => {
      for (const timer of timers) clearTimeout(timer);
    };
    const checkHeight = async ({ isAfterReturn }: { isAfterReturn: boolean }) => {
      const height = await getImeHeight();
      if (isCancelled || height === null || getAppState() !== 'active') return;
      if (height === 0 && offset.get() === 0) return;
      offset.set(-height);
      if (height > 0) setStale(false);
      else if (isAfterReturn) setStale(true);
    };
    const stops = [
      onAppStateChange((state) => {
        clearTimers();
        if (state !== 'active') return;
        returnedAt.current = Date.now();
        notifyReturn();
        timers = CHECK_DELAYS_AFTER_RETURN_MS.map((delay) =>
          setTimeout(() => void checkHeight({ isAfterReturn: true }), delay),
        );
      }),
      listen('keyboardDidShow', () => setStale(false)),
      listen('keyboardDidHide', () => {
        if (!isPanelOpen && getAppState() === 'active') void checkHeight({ isAfterReturn: false });
      }),
    ];
    return () => {
      isCancelled = true;
      clearTimers();
      for (const stop of stops) stop();
    };
  }, [isPanelOpen, offset]);
  return { isStale, clearStale };
}

function listen(event: 'keyboardDidShow' | 'keyboardDidHide', listener: () => void) {
  const subscription = KeyboardEvents.addListener(event, listener);
  return () => subscription.remove();
}

const useStyles = makeStyles((colors) => ({
  reserved: { backgroundColor: colors.background },
}));
