import { rightClick } from './pointer';
import { endPressWithoutClick } from './without-click';

/** Opens a menu on a long press or right click. Lifting the finger does not close it again. */
export const menuPress = (open: (() => void) | undefined) => ({
  onLongPress:
    open &&
    (() => {
      endPressWithoutClick();
      open();
    }),
  ...rightClick(open),
});
