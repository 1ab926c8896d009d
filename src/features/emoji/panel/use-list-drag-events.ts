import type { ScrollViewProps } from 'react-native';

export interface ListDragHandlers {
  onScrollTouch(): void;
  onScrollRelease(): void;
}

/** Reports when the user starts and stops dragging a list. */
export function useListDragEvents({ onScrollTouch, onScrollRelease }: ListDragHandlers): ScrollViewProps {
  return { onScrollBeginDrag: onScrollTouch, onScrollEndDrag: onScrollRelease };
}
