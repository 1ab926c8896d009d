import type { GestureResponderEvent, TextProps } from 'react-native';
import { isMouseDevice, type PointerPosition } from './pointer';
import { suppressClickAfterPress } from './suppress-click';

const LONG_PRESS_MS = 500;
/** How far a finger may move during a long press. */
const SLOP = 10;

/** Only one finger presses at a time. */
let press: (PointerPosition & { timer: ReturnType<typeof setTimeout> }) | undefined;
const cancel = () => clearTimeout(press?.timer);

/**
 * Browsers have no long press on texts. The pressed text takes the touch, so that its surroundings do not
 * react, too.
 */
export function textLongPress(
  handler: ((position: PointerPosition) => void) | undefined,
): Partial<TextProps> {
  if (!handler || isMouseDevice()) return {};
  const handlers = {
    onStartShouldSetResponder: () => true,
    onResponderGrant({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) {
      cancel();
      const timer = setTimeout(() => {
        suppressClickAfterPress();
        handler({ pageX, pageY });
      }, LONG_PRESS_MS);
      press = { pageX, pageY, timer };
    },
    onResponderMove({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) {
      if (press && Math.hypot(pageX - press.pageX, pageY - press.pageY) > SLOP) cancel();
    },
    onResponderRelease: cancel,
    onResponderTerminate: cancel,
    // The same press triggers the browser's own menu, which must not take over the touch.
    onResponderTerminationRequest: ({ nativeEvent }: GestureResponderEvent) =>
      (nativeEvent as unknown as Event).type !== 'contextmenu',
    onContextMenu: (event: Event) => event.preventDefault(),
  };
  return handlers as unknown as Partial<TextProps>;
}
