import { rightClick } from './pointer';
import { endPressWithoutClick } from './without-click';

/** A long press and the secondary mouse button open a menu, which the lifted finger does not close again. */
export const menuPress = (open: (() => void) | undefined) => ({
  onLongPress:
    open &&
    (() => {
      endPressWithoutClick();
      open();
    }),
  ...rightClick(open),
});
