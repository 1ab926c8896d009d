import { useRef } from 'react';
import type { GestureResponderEvent } from 'react-native';
import type { MessageRow } from '@/model/types/timeline';
import { useThemeStore } from '@/store/theme-store';
import { isOver } from '@/tools/is-over';
import { isMouseDevice, rightClick } from '@/ui/pointer';
import { suppressClickAfterPress } from '@/ui/suppress-click';
import { openMessageMenu } from '../actions/open-menu';
import { toggleReaction } from '../actions/react';
import { enterSelection, toggleSelected } from '../actions/select';
import { useChatState, useChatView } from '../chat-view';

/** The menu opens this long after a tap, unless a second tap adds a reaction instead. */
const DOUBLE_TAP_MS = 300;
const DOUBLE_CLICK_MS = 400;
const TAP_SLOP = 10;

interface Tap {
  at: number;
  x: number;
  y: number;
  timer?: ReturnType<typeof setTimeout>;
}

/** Returns the long-press handler that starts selection mode. A mouse uses the context menu instead. */
export function useLongPressToSelect(row: MessageRow): (() => void) | undefined {
  const view = useChatView();
  if (isMouseDevice()) return undefined;
  return () => {
    suppressClickAfterPress();
    enterSelection(view, row);
  };
}

export function useRowPressHandlers(row: MessageRow) {
  const view = useChatView();
  const isSelecting = useChatState((state) => state.selectedIds !== null);
  const quickEmoji = useThemeStore((state) => (state.quickReactionEnabled ? state.quickReactionEmoji : null));
  const onLongPress = useLongPressToSelect(row);
  const tap = useRef<Tap>({ at: 0, x: 0, y: 0 });
  const isMouse = isMouseDevice();

  // On touch screens, a long press triggers the same `contextmenu` event as a right click.
  const onRightClick = (handler: Parameters<typeof rightClick>[0]) => rightClick(isMouse ? handler : null);

  const quickReaction =
    quickEmoji && row.messageId && !row.isDeleted && !row.systemNoticeType ? quickEmoji : null;

  const onPressIn = ({ nativeEvent }: GestureResponderEvent) => {
    tap.current.x = nativeEvent.pageX;
    tap.current.y = nativeEvent.pageY;
  };
  /** Returns whether the press was a scroll or a text selection. */
  const hasMoved = ({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) =>
    Math.abs(pageX - tap.current.x) > TAP_SLOP || Math.abs(pageY - tap.current.y) > TAP_SLOP;

  if (isSelecting) {
    const toggle = () => toggleSelected(view, row);
    return { onPress: toggle, ...onRightClick(toggle) };
  }

  const onPress = (event: GestureResponderEvent) => {
    // Pressing a key on the message that was clicked last triggers a press without coordinates.
    if (!event.nativeEvent || hasMoved(event)) return;
    const { pageX, pageY } = event.nativeEvent;
    const isSecondTap = !isOver(tap.current.at, isMouse ? DOUBLE_CLICK_MS : DOUBLE_TAP_MS);
    if (quickReaction && isSecondTap) {
      clearTimeout(tap.current.timer);
      tap.current.at = 0;
      void toggleReaction(view, row, quickReaction);
      return;
    }
    tap.current.at = Date.now();
    if (isMouse) return; // the menu opens on right click
    const open = () => openMessageMenu(view, row, { pageX, pageY });
    if (quickReaction) tap.current.timer = setTimeout(open, DOUBLE_TAP_MS);
    else open();
  };
  return {
    onPressIn,
    onPress,
    onLongPress,
    ...onRightClick((position) => openMessageMenu(view, row, position)),
  };
}
