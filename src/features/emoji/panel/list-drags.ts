import type { ScrollViewProps } from 'react-native';

export interface ListDragListeners {
  onScrollTouch(): void;
  onScrollRelease(): void;
}

/** Tells when the user drags a list and lets it go. */
export function useListDrags({ onScrollTouch, onScrollRelease }: ListDragListeners): ScrollViewProps {
  return { onScrollBeginDrag: onScrollTouch, onScrollEndDrag: onScrollRelease };
}
