import type { ReactNode } from 'react';
import type { SharedValue } from 'react-native-reanimated';
import type { SheetDragHandlers } from './use-sheet-drag';

export interface ContentGestureProps {
  /** The page allows vertical swipes. */
  isEnabled: boolean;
  isPageAtTop: SharedValue<boolean>;
  dragHandlers: SheetDragHandlers;
  children: ReactNode;
}
