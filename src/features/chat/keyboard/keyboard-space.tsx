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
import { defaultPanelHeight, expandedPanelHeight, type KeyboardSpaceProps } from './keyboard-space-props';

const GROW_MS = 260;
/** The keyboard opens within this time after a touch of the input. */
const TOUCH_MS = 700;
/** Right after a return to the app, the system's reports about the keyboard are unreliable. */
const RETURN_MS = 700;
const LOOKS_AFTER_RETURN_MS = [0, 150, 400, 800, 1500];
/** Holds the space of the panel until the keyboard fills it. */
const KEYBOARD_STANDS_MS = 350;
/** With a hardware keyboard, none appears on screen. */
const NO_KEYBOARD_MS = 1000;

/** The panel is as high as the highest keyboard since the app started. */
let highestKeyboard = 0;

export function usePanelHeight(): number {
  const window = useWindowDimensions();
  const keyboard = useKeyboardState((state) => state.height);
  useEffect(() => {
    highestKeyboard = Math.max(highestKeyboard, keyboard);
  }, [keyboard]);
  return Math.max(highestKeyboard, keyboard) || defaultPanelHeight(window.height);
}

/** Below the composer bar: lifts it with the keyboard, frame by frame, and contains the emoji panel. */
export function KeyboardSpace(props: KeyboardSpaceProps) {
  const { ref, barHeight, panelHeight, isInputFocused, isPanelOpen, isExpanded, children } = props;
  const { isKeyboardReplaced = false } = props;
  const styles = useStyles();
  const window = useWindowDimensions();
  const { top, bottom } = useSafeAreaInsets();
  const { height: keyboardOffset } = useReanimatedKeyboardAnimation();
  const isHeld =
    useSwitchToKeyboard(isPanelOpen, isKeyboardReplaced, isInputFocused) || isPanelOpen || isKeyboardReplaced;
  const { isStale, trustAgain } = useReturns(props, keyboardOffset);
  useKeyboardGone(isInputFocused, props.onKeyboardHidden);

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
      trustAgain();
    },
  }));

  const growth = useSharedValue(0);
  useEffect(() => {
    growth.set(isPanelOpen ? withTiming(isExpanded ? 1 : 0, { duration: GROW_MS }) : 0);
  }, [growth, isPanelOpen, isExpanded]);

  const expanded = expandedPanelHeight(window.height, top, barHeight);
  const space = useAnimatedStyle(() => {
    const keyboard = -keyboardOffset.get();
    const follows = (isInputFocused || opensForInput.get()) && !isStale;
    const held = isHeld ? Math.max(keyboard, panelHeight) : follows ? keyboard : 0;
    return { height: Math.max(bottom, held + growth.get() * Math.max(0, expanded - held)) };
  });
  return (
    <Animated.View style={[isHeld && styles.held, space]}>{isPanelOpen ? children : null}</Animated.View>
  );
}

/** Returns true from when the panel or a menu closes for the keyboard until the keyboard is in place. */
function useSwitchToKeyboard(
  isPanelOpen: boolean,
  isKeyboardReplaced: boolean,
  isInputFocused: boolean,
): boolean {
  const hasKeyboard = useKeyboardState((state) => state.isVisible);
  const [was, setWas] = useState({ isPanelOpen, isKeyboardReplaced });
  const [isSwitching, setSwitching] = useState(false);
  if (was.isPanelOpen !== isPanelOpen || was.isKeyboardReplaced !== isKeyboardReplaced) {
    setWas({ isPanelOpen, isKeyboardReplaced });
    setSwitching(!isPanelOpen && !isKeyboardReplaced && (isInputFocused || was.isKeyboardReplaced));
  }
  useEffect(() => {
    if (!isSwitching) return;
    const timer = setTimeout(() => setSwitching(false), hasKeyboard ? KEYBOARD_STANDS_MS : NO_KEYBOARD_MS);
    return () => clearTimeout(timer);
  }, [isSwitching, hasKeyboard]);
  return isSwitching;
}

/** The back button closes the keyboard but leaves the focus in the input. */
function useKeyboardGone(isInputFocused: boolean, onKeyboardHidden: () => void) {
  const hasKeyboard = useKeyboardState((state) => state.isVisible);
  const hadKeyboard = useRef(false);
  const tell = useEffectEvent(onKeyboardHidden);
  useEffect(() => {
    if (isInputFocused && hadKeyboard.current && !hasKeyboard && getAppState() === 'active') tell();
    hadKeyboard.current = isInputFocused && hasKeyboard;
  }, [isInputFocused, hasKeyboard]);
}

type KeyboardOffset = ReturnType<typeof useReanimatedKeyboardAnimation>['height'];

/** While the app is in the background, the system may close the keyboard without reporting it. */
function useReturns({ isPanelOpen, isInputFocused, onReturn }: KeyboardSpaceProps, offset: KeyboardOffset) {
  const [isStale, setStale] = useState(false);
  const returnedAt = useRef(0);
  const trustAgain = () => {
    if (isOver(returnedAt.current, RETURN_MS)) setStale(false);
  };
  const trustFocus = useEffectEvent(trustAgain);
  useEffect(() => {
    if (isInputFocused) trustFocus();
  }, [isInputFocused]);

  const noteReturn = useEffectEvent(onReturn);
  useEffect(() => {
    let looks: ReturnType<typeof setTimeout>[] = [];
    let isOver = false;
    const stopLooking = () => {
      for (const look of looks) clearTimeout(look);
    };
    const look = async (afterReturn: boolean) => {
      const height = await getImeHeight();
      if (isOver || height === null || getAppState() !== 'active') return;
      if (height === 0 && offset.get() === 0) return;
      offset.set(-height);
      if (height > 0) setStale(false);
      else if (afterReturn) setStale(true);
    };
    const stops = [
      onAppStateChange((state) => {
        stopLooking();
        if (state !== 'active') return;
        returnedAt.current = Date.now();
        noteReturn();
        looks = LOOKS_AFTER_RETURN_MS.map((delay) => setTimeout(() => void look(true), delay));
      }),
      listen('keyboardDidShow', () => setStale(false)),
      listen('keyboardDidHide', () => {
        if (!isPanelOpen && getAppState() === 'active') void look(false);
      }),
    ];
    return () => {
      isOver = true;
      stopLooking();
      for (const stop of stops) stop();
    };
  }, [isPanelOpen, offset]);
  return { isStale, trustAgain };
}

function listen(event: 'keyboardDidShow' | 'keyboardDidHide', listener: () => void) {
  const subscription = KeyboardEvents.addListener(event, listener);
  return () => subscription.remove();
}

const useStyles = makeStyles((colors) => ({
  held: { backgroundColor: colors.background },
}));
