import type { ActionMenuItem } from './action-menu';

/** The items of a menu that closes before it acts. What is false is not offered. */
export const closingItems = (items: (ActionMenuItem | false)[], onClose: () => void): ActionMenuItem[] =>
  items
    .filter((item) => item !== false)
    .map((item) => ({
      ...item,
      onPress: () => {
        onClose();
        item.onPress();
      },
    }));
