import { useRef } from 'react';
import type { GestureResponderEvent } from 'react-native';
import type { MessageRow } from '@/model/types/timeline';
import { useThemeStore } from '@/store/theme-store';
import { isOver } from '@/tools/is-over';
import { isMouseDevice, rightClick } from '@/ui/pointer';
import { endPressWithoutClick } from '@/ui/without-click';
import { openMessageMenu } from '../actions/open-menu';
import { toggleReaction } from '../actions/react';
import { enterSelection, toggleSelected } from '../actions/select';
import { useChatState, useChatView } from '../contract';

/** A second tap within this time reacts; a single one opens the menu after it. */
const DOUBLE_TAP_MS = 300;
const DOUBLE_CLICK_MS = 400;
const TAP_SLOP = 10;

interface Tap {
  at: number;
  x: number;
  y: number;
  timer?: ReturnType<typeof setTimeout>;
}

/** A finger that presses long begins to pick messages; a mouse has another button for that. */
export function useSelectingPress(row: MessageRow): (() => void) | undefined {
  const view = useChatView();
  if (isMouseDevice()) return undefined;
  return () => {
    endPressWithoutClick();
    enterSelection(view, row);
  };
}

/** What taps, clicks and long presses on a row do. */
export function useRowPresses(row: MessageRow) {
  const view = useChatView();
  const selecting = useChatState((state) => state.selectedIds !== null);
  const quickEmoji = useThemeStore((state) => (state.quickReactionEnabled ? state.quickReactionEmoji : null));
  const onLongPress = useSelectingPress(row);
  const tap = useRef<Tap>({ at: 0, x: 0, y: 0 });
  const isMouse = isMouseDevice();

  // A finger that presses long calls for the same menu of the browser as the other button of a mouse.
  const onRightClick = (handler: Parameters<typeof rightClick>[0]) => rightClick(isMouse ? handler : null);

  const reactsTo = quickEmoji && row.messageId && !row.isDeleted && !row.systemNoticeType ? quickEmoji : null;

  const onPressIn = ({ nativeEvent }: GestureResponderEvent) => {
    tap.current.x = nativeEvent.pageX;
    tap.current.y = nativeEvent.pageY;
  };
  /** A scroll, or text that was selected. */
  const beganElsewhere = ({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) =>
    Math.abs(pageX - tap.current.x) > TAP_SLOP || Math.abs(pageY - tap.current.y) > TAP_SLOP;

  if (selecting) {
    const toggle = () => toggleSelected(view, row);
    return { onPress: toggle, ...onRightClick(toggle) };
  }

  const onPress = (event: GestureResponderEvent) => {
    // A key on the message that was clicked last presses it without a place.
    if (!event.nativeEvent || beganElsewhere(event)) return;
    const { pageX, pageY } = event.nativeEvent;
    if (reactsTo && !isOver(tap.current.at, isMouse ? DOUBLE_CLICK_MS : DOUBLE_TAP_MS)) {
      clearTimeout(tap.current.timer);
      tap.current.at = 0;
      void toggleReaction(view, row, reactsTo);
      return;
    }
    tap.current.at = Date.now();
    if (isMouse) return; // the menu is on the other button
    const open = () => openMessageMenu(view, row, { pageX, pageY });
    if (reactsTo) tap.current.timer = setTimeout(open, DOUBLE_TAP_MS);
    else open();
  };
  return {
    onPressIn,
    onPress,
    onLongPress,
    ...onRightClick((place) => openMessageMenu(view, row, place)),
  };
}
