import { useLocalSearchParams, usePreventRemove, useRouter } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';
import { Animated, Easing, Keyboard, useWindowDimensions, View } from 'react-native';
import type { ChatRouteParams } from '@/messaging/types';
import { makeStyles } from '@/ui/theme/make-styles';
import { useWideLayout, useWidePaneStore } from '@/ui/wide-layout';
import { ConversationMessageView } from './view/conversation-message-view';

const SLIDE_MS = 200;
/** The screen comes in even when the chat does not say that it is ready. */
const LATEST_START_MS = 450;

/** The address of one chat. Wide windows show it in their pane and leave the address. */
export function ChatScreen() {
  const params = useLocalSearchParams<ChatRouteParams>();
  const wide = useWideLayout();
  return wide ? <HandOver {...params} /> : <SlidingChat {...params} />;
}

function HandOver({ chatId, messageId, search }: ChatRouteParams) {
  const router = useRouter();
  useEffect(() => {
    useWidePaneStore.getState().select(chatId, messageId ?? null, search === '1');
    if (router.canGoBack()) router.dismissTo('/chats');
    else router.replace('/chats');
  }, [chatId, messageId, search, router]);
  return <View />;
}

function SlidingChat({ chatId, messageId, search }: ChatRouteParams) {
  const styles = useStyles();
  const { offset, slideIn } = useSlide();
  return (
    <Animated.View style={[styles.layer, { transform: [{ translateX: offset }] }]}>
      <ConversationMessageView
        chatId={chatId}
        targetMessageId={messageId}
        startInSearch={search === '1'}
        onInitialPositionReady={slideIn}
      />
    </Animated.View>
  );
}

/** In from the right once the chat stands where it should, out again before the route goes. */
function useSlide() {
  const { width } = useWindowDimensions();
  const [closed, setClosed] = useState(false);
  const [offset] = useState(() => new Animated.Value(width));
  const [motion] = useState(() => ({ started: false, closing: false }));

  const slideIn = () => {
    if (motion.started || motion.closing) return;
    motion.started = true;
    Animated.timing(offset, {
      toValue: 0,
      duration: SLIDE_MS,
      easing: Easing.out(Easing.cubic),
      useNativeDriver: true,
    }).start();
  };
  const startAtLast = useEffectEvent(slideIn);
  useEffect(() => {
    const timer = setTimeout(startAtLast, LATEST_START_MS);
    return () => clearTimeout(timer);
  }, []);

  usePreventRemove(!closed, ({ repeat }) => {
    motion.closing = true;
    Keyboard.dismiss();
    Animated.timing(offset, {
      toValue: width,
      duration: SLIDE_MS,
      easing: Easing.in(Easing.cubic),
      useNativeDriver: true,
    }).start(() => {
      setClosed(true);
      repeat();
    });
  });
  return { offset, slideIn };
}

const useStyles = makeStyles((colors) => ({
  layer: { flex: 1, backgroundColor: colors.chatBackground },
}));
