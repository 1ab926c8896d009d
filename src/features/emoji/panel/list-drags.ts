import type { ScrollViewProps } from 'react-native';

export interface ListDragListeners {
  onScrollTouch(): void;
  onScrollRelease(): void;
}

/** Reports when the user starts and stops dragging a list. */
export function useListDrags({ onScrollTouch, onScrollRelease }: ListDragListeners): ScrollViewProps {
  return { onScrollBeginDrag: onScrollTouch, onScrollEndDrag: onScrollRelease };
}
