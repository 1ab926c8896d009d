import { useIsFocused, useLocalSearchParams, usePreventRemove, useRoute, useRouter } from 'expo-router';
import {
  Activity,
  type ComponentRef,
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { Animated, Keyboard, useWindowDimensions, View } from 'react-native';
import { PRESS_MAX_MS } from '@/features/navigation/open-chat';
import type { ChatRouteParams } from '@/model/types/timeline';
import { unlessUnsaved } from '@/store/unsaved-work';
import { outOfSight } from '@/ui/out-of-reach';
import { makeStyles } from '@/ui/theme/make-styles';
import { useWideLayout, useWidePaneStore } from '@/ui/wide-layout';
import { slideLayer } from './slide-layer';
import { ConversationMessageView } from './view/conversation-message-view';
import { useIsBelowChat } from './view/use-below-chat';
import { useNoLeavePrompt } from './view/use-no-leave-prompt';

/** Slower towards its end. */
const IN = { duration: 200, curve: [1 / 3, 1, 2 / 3, 1] } as const;
/** Slower at its beginning. */
const OUT = { duration: 200, curve: [1 / 3, 0, 2 / 3, 0] } as const;
/** Of the window's width. The slide's first frame already shows a piece of the chat. */
const FIRST_STEP = 0.78;
/** The screen comes in even when the chat does not say that it is ready. */
const LATEST_START_MS = 450;

/** The address of one chat. Wide windows show it in their pane and leave the address. */
export function ChatScreen() {
  const params = useLocalSearchParams<ChatRouteParams>();
  const wide = useWideLayout();
  const isInFront = useIsFocused();
  const [isOver, setOver] = useState(false);
  // Not from below another screen: that would go with the chat.
  if (wide && isInFront && !isOver) setOver(true);
  if (isOver) return <HandOver {...params} />;
  return (
    <RunsOnceOpen key={`${params.chatId} ${params.search ?? ''}`}>
      <SlidingChat {...params} />
    </RunsOnceOpen>
  );
}

/** While a chat is being pressed, its screen is only drawn: nothing is read, loaded or sent before it opens. */
function RunsOnceOpen({ children }: { children: ReactNode }) {
  const isFocused = useIsFocused();
  const { isPreloaded } = useRoute();
  const [state, setState] = useState<'ahead' | 'open' | 'out of date'>('ahead');
  if (isFocused && state !== 'open') setState('open');
  // The browser's way back keeps the route for the next time, but the screen has slid out.
  if (!isFocused && isPreloaded && state === 'open') setState('out of date');
  useEffect(() => {
    if (state !== 'ahead') return;
    const timer = setTimeout(() => setState('out of date'), PRESS_MAX_MS);
    return () => clearTimeout(timer);
  }, [state]);
  if (state === 'out of date') return null;
  return <Activity mode={state === 'open' ? 'visible' : 'hidden'}>{children}</Activity>;
}

function HandOver({ chatId, messageId, jumpAt, search, from }: ChatRouteParams) {
  const router = useRouter();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new time means the same place again
  useEffect(() => {
    const way = { startInSearch: search === '1', fromFeed: from === 'feed' };
    useWidePaneStore.getState().select(chatId, messageId ?? null, way);
    if (router.canGoBack()) router.dismissTo('/chats');
    else router.replace('/chats');
  }, [chatId, messageId, jumpAt, search, from, router]);
  return <View />;
}

function SlidingChat({ chatId, messageId, jumpAt, search, atUnread }: ChatRouteParams) {
  const styles = useStyles();
  const layer = useRef<ComponentRef<typeof View>>(null);
  const { offset, hasComeIn, isLeaving, slideIn } = useSlide(layer);
  const isBelowChat = useIsBelowChat(hasComeIn);
  useLayoutEffect(() => outOfSight(isBelowChat)?.(layer.current), [isBelowChat]);
  return (
    <Animated.View ref={layer} style={[styles.layer, { transform: [{ translateX: offset }] }]}>
      <ConversationMessageView
        chatId={chatId}
        targetMessageId={atUnread ? undefined : messageId}
        jumpAt={jumpAt}
        startInSearch={search === '1'}
        isLeaving={isLeaving}
        onInitialPositionReady={slideIn}
      />
    </Animated.View>
  );
}

/** In from the right once the chat stands where it should, out again before the route goes. */
function useSlide(layer: RefObject<unknown>) {
  const { width } = useWindowDimensions();
  const [phase, setPhase] = useState<'coming' | 'open' | 'leaving' | 'gone'>('coming');
  const [offset] = useState(() => new Animated.Value(width));
  const [motion] = useState(() => ({ started: false, closing: false, gone: false }));

  const slideIn = () => {
    if (motion.started) return;
    motion.started = true;
    // The messages have been put in place only now: this frame draws them, so that the slide is smooth.
    requestAnimationFrame(() =>
      slideLayer(layer.current, offset, { ...IN, from: width * FIRST_STEP, to: 0 }, () => setPhase('open')),
    );
  };
  const startAtLast = useEffectEvent(slideIn);
  useEffect(() => {
    const timer = setTimeout(startAtLast, LATEST_START_MS);
    return () => clearTimeout(timer);
  }, []);

  useNoLeavePrompt();
  // Telling the router draws every screen again: not while this one comes in.
  usePreventRemove(phase === 'open' || phase === 'leaving', ({ data, repeat }) => {
    const leave = () => {
      if (motion.gone) return;
      motion.gone = true;
      setPhase('gone');
      repeat();
    };
    if (motion.closing) return leave(); // whoever asks again does not wait
    const begin = () => {
      motion.closing = true;
      setPhase('leaving');
      Keyboard.dismiss();
      slideLayer(layer.current, offset, { ...OUT, from: 0, to: width }, leave);
    };
    // The browser's own way back. All others have asked, or must not, as when the hidden chats close.
    if (data.action.type === 'RESET') unlessUnsaved(begin);
    else begin();
  });
  return {
    offset,
    hasComeIn: phase === 'open',
    isLeaving: phase === 'leaving' || phase === 'gone',
    slideIn,
  };
}

const useStyles = makeStyles((colors) => ({
  layer: { flex: 1, backgroundColor: colors.chatBackground },
}));
