import { useRef } from 'react';
import type { GestureResponderEvent } from 'react-native';
import { useChatView } from '../chat-view';
import { setEmojiPanelOpen } from '../composer/emoji-panel';

const TAP_SLOP = 10;
/** Browsers determine the target of a tap only after the finger lifts. */
const CLICK_MS = 60;

/** Closes the emoji panel when the user touches the messages. That moves them, so a tap is handled first. */
export function useClosePanelOnTouch() {
  const view = useChatView();
  const startY = useRef(0);
  const close = () => setEmojiPanelOpen(view, false);
  const getTouchY = ({ nativeEvent }: GestureResponderEvent) => nativeEvent.touches[0]?.pageY ?? 0;
  return {
    onTouchStart(event: GestureResponderEvent) {
      startY.current = getTouchY(event);
    },
    onTouchMove(event: GestureResponderEvent) {
      if (Math.abs(getTouchY(event) - startY.current) > TAP_SLOP) close();
    },
    onTouchEnd() {
      setTimeout(close, CLICK_MS);
    },
  };
}
