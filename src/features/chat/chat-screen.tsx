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
import { MAX_PRESS_MS } from '@/features/navigation/open-chat';
import type { ChatRouteParams } from '@/model/types/timeline';
import { confirmDiscardUnsaved } from '@/store/unsaved-work';
import { coveredRef } from '@/ui/inert-ref';
import { makeStyles } from '@/ui/theme/make-styles';
import { useWideLayout, useWidePaneStore } from '@/ui/wide-layout';
import { slideLayer } from './slide-layer';
import { ConversationMessageView } from './view/conversation-message-view';
import { useIsCoveredByChat } from './view/use-is-covered-by-chat';
import { useSuppressUnloadPrompt } from './view/use-suppress-unload-prompt';

/** Ease-out. */
const SLIDE_IN = { duration: 200, curve: [1 / 3, 1, 2 / 3, 1] } as const;
/** Ease-in. */
const SLIDE_OUT = { duration: 200, curve: [1 / 3, 0, 2 / 3, 0] } as const;
/** Share of the window width. The slide starts with part of the chat already visible. */
const START_OFFSET = 0.78;
/** Slides the screen in even if the chat does not report that it is ready. */
const SLIDE_IN_TIMEOUT_MS = 450;

/** The route of a chat. Wide windows open the chat in their pane and leave the route. */
export function ChatScreen() {
  const params = useLocalSearchParams<ChatRouteParams>();
  const isWide = useWideLayout();
  const isFocused = useIsFocused();
  const [opensInPane, setOpensInPane] = useState(false);
  // Only while this screen is in front: `OpenInPane` also closes the screens above it.
  if (isWide && isFocused && !opensInPane) setOpensInPane(true);
  if (opensInPane) return <OpenInPane {...params} />;
  return (
    <DeferUntilOpen key={`${params.chatId} ${params.search ? params.jumpAt : ''}`}>
      <SlidingChat {...params} />
    </DeferUntilOpen>
  );
}

/** Prerenders the screen while the user presses a chat. Nothing is read, loaded or sent until it opens. */
function DeferUntilOpen({ children }: { children: ReactNode }) {
  const isFocused = useIsFocused();
  const { isPreloaded } = useRoute();
  const [state, setState] = useState<'preloaded' | 'open' | 'expired'>('preloaded');
  if (isFocused && state !== 'open') setState('open');
  // The browser's back button leaves the route preloaded, but the screen has slid out.
  if (!isFocused && isPreloaded && state === 'open') setState('expired');
  useEffect(() => {
    if (state !== 'preloaded') return;
    const timer = setTimeout(() => setState('expired'), MAX_PRESS_MS);
    return () => clearTimeout(timer);
  }, [state]);
  if (state === 'expired') return null;
  return <Activity mode={state === 'open' ? 'visible' : 'hidden'}>{children}</Activity>;
}

function OpenInPane({ chatId, messageId, jumpAt, search, from }: ChatRouteParams) {
  const router = useRouter();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new `jumpAt` repeats the jump to the same message
  useEffect(() => {
    const options = { startInSearch: search === '1', fromFeed: from === 'feed' };
    useWidePaneStore.getState().select(chatId, messageId ?? null, options);
    if (router.canGoBack()) router.dismissTo('/chats');
    else router.replace('/chats');
  }, [chatId, messageId, jumpAt, search, from, router]);
  return <View />;
}

function SlidingChat({ chatId, messageId, jumpAt, search, atUnread }: ChatRouteParams) {
  const styles = useStyles();
  const layer = useRef<ComponentRef<typeof View>>(null);
  const { offset, isOpen, isLeaving, slideIn } = useSlide(layer);
  const isBelowChat = useIsCoveredByChat(isOpen);
  // In browsers, a chat that another one covers is not rendered.
  useLayoutEffect(() => coveredRef(isBelowChat)?.(layer.current), [isBelowChat]);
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

/** Slides the screen in once the chat is at its scroll position, and out before the route is removed. */
function useSlide(layer: RefObject<unknown>) {
  const { width } = useWindowDimensions();
  const [phase, setPhase] = useState<'entering' | 'open' | 'leaving' | 'removed'>('entering');
  const [offset] = useState(() => new Animated.Value(width));
  const [motion] = useState(() => ({ started: false, closing: false, removed: false }));

  const slideIn = () => {
    if (motion.started) return;
    motion.started = true;
    // The messages have only just been positioned: render them first, so that the slide is smooth.
    requestAnimationFrame(() =>
      slideLayer(layer.current, offset, { ...SLIDE_IN, from: width * START_OFFSET, to: 0 }, () =>
        setPhase('open'),
      ),
    );
  };
  const startSlideIn = useEffectEvent(slideIn);
  useEffect(() => {
    const timer = setTimeout(startSlideIn, SLIDE_IN_TIMEOUT_MS);
    return () => clearTimeout(timer);
  }, []);

  useSuppressUnloadPrompt();
  // Notifying the router re-renders every screen, so wait until this one has slid in.
  usePreventRemove(phase === 'open' || phase === 'leaving', ({ data, repeat }) => {
    const leave = () => {
      if (motion.removed) return;
      motion.removed = true;
      setPhase('removed');
      repeat();
    };
    if (motion.closing) return leave(); // a second request does not wait for the animation
    const startLeaving = () => {
      motion.closing = true;
      setPhase('leaving');
      Keyboard.dismiss();
      slideLayer(layer.current, offset, { ...SLIDE_OUT, from: 0, to: width }, leave);
    };
    // Only the browser's back button still has to ask about unsaved work. All other callers have already
    // asked, or must not, as when the hidden chats close.
    if (data.action.type === 'RESET') confirmDiscardUnsaved(startLeaving);
    else startLeaving();
  });
  return {
    offset,
    isOpen: phase === 'open',
    isLeaving: phase === 'leaving' || phase === 'removed',
    slideIn,
  };
}

const useStyles = makeStyles((colors) => ({
  layer: { flex: 1, backgroundColor: colors.chatBackground },
}));
