import { useRef } from 'react';
import type { GestureResponderEvent } from 'react-native';
import type { MessageRow } from '@/messaging/types';
import { useThemeStore } from '@/store/theme-store';
import { isMouseDevice, rightClick } from '@/ui/pointer';
import { openMessageMenu } from '../actions/open-menu';
import { toggleReaction } from '../actions/react';
import { enterSelection, toggleSelected } from '../actions/select';
import { useChatState, useChatView } from '../contract';

/** A second tap within this time reacts; a single one opens the menu after it. */
const DOUBLE_TAP_MS = 300;
const DOUBLE_CLICK_MS = 400;
const TAP_SLOP = 10;

/** What taps, clicks and long presses on a row do. */
export function useRowPresses(row: MessageRow) {
  const view = useChatView();
  const selecting = useChatState((state) => state.selectedIds !== null);
  const quickEmoji = useThemeStore((state) => (state.quickReactionEnabled ? state.quickReactionEmoji : null));
  const tap = useRef<{ at: number; x: number; y: number; timer?: ReturnType<typeof setTimeout> }>({
    at: 0,
    x: 0,
    y: 0,
  });
  const isMouse = isMouseDevice();

  if (selecting) {
    const toggle = () => toggleSelected(view, row);
    return { onPress: toggle, ...rightClick(toggle) };
  }
  const reactsTo = quickEmoji && row.messageId && !row.isDeleted && !row.systemNoticeType ? quickEmoji : null;

  const onPress = (event: GestureResponderEvent) => {
    const { pageX, pageY } = event.nativeEvent;
    const moved = Math.abs(pageX - tap.current.x) > TAP_SLOP || Math.abs(pageY - tap.current.y) > TAP_SLOP;
    if (moved) return; // a scroll, or text that was selected
    const now = Date.now();
    if (reactsTo && now - tap.current.at < (isMouse ? DOUBLE_CLICK_MS : DOUBLE_TAP_MS)) {
      clearTimeout(tap.current.timer);
      tap.current.at = 0;
      void toggleReaction(view, row, reactsTo);
      return;
    }
    tap.current.at = now;
    if (isMouse) return; // the menu is on the other button
    const open = () => openMessageMenu(view, row, { pageX, pageY });
    if (reactsTo) tap.current.timer = setTimeout(open, DOUBLE_TAP_MS);
    else open();
  };
  return {
    onPressIn: ({ nativeEvent }: GestureResponderEvent) => {
      tap.current.x = nativeEvent.pageX;
      tap.current.y = nativeEvent.pageY;
    },
    onPress,
    onLongPress: isMouse ? undefined : () => enterSelection(view, row),
    ...rightClick((place) => openMessageMenu(view, row, place)),
  };
}
