import { rightClick } from './pointer';
import { suppressClickAfterPress } from './suppress-click';

/** Opens a menu on a long press or right click. Lifting the finger does not close it again. */
export const contextMenuProps = (open: (() => void) | undefined) => ({
  onLongPress:
    open &&
    (() => {
      suppressClickAfterPress();
      open();
    }),
  ...rightClick(open),
});
