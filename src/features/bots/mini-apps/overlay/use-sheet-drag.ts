import { type PanGestureActiveEvent, usePanGesture } from 'react-native-gesture-handler';
import { useSharedValue, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { isMiniAppWindow } from '@/features/mini-app-launch/desktop-windows';
import { selectMiniAppEntry, useMiniAppStore } from '@/store/mini-app-store';
import { resolveDragEnd } from './sheet-gesture-rules';

/** Distance a finger moves before a drag starts. */
export const DRAG_START = 12;
const RETURN = { duration: 180 };

/** Lets the sheet follow a finger down. On release it returns, and may expand or minimise. */
export function useSheetDrag(sessionId: string, stageHeight: number) {
  const dragY = useSharedValue(0);
  const settle = (travel: number) => settleSheet(sessionId, travel, stageHeight);
  const onUpdate = ({ translationY }: PanGestureActiveEvent) => {
    'worklet';
    dragY.set(Math.max(0, translationY));
  };
  const onDeactivate = ({ translationY, canceled }: PanGestureActiveEvent & { canceled: boolean }) => {
    'worklet';
    dragY.set(withTiming(0, RETURN));
    if (!canceled) scheduleOnRN(settle, translationY);
  };
  const headerDrag = usePanGesture({ activeOffsetY: [-DRAG_START, DRAG_START], onUpdate, onDeactivate });
  return { dragY, headerDrag, moves: { onUpdate, onDeactivate } };
}

export type SheetDragMoves = ReturnType<typeof useSheetDrag>['moves'];

function settleSheet(sessionId: string, travel: number, stageHeight: number) {
  const store = useMiniAppStore.getState();
  const isExpanded = selectMiniAppEntry(store, sessionId)?.ui.expanded ?? true;
  const outcome = resolveDragEnd(travel, stageHeight, isExpanded);
  if (outcome === 'expand') store.updateUi({ expanded: true }, sessionId);
  if (outcome === 'minimize' && !isMiniAppWindow()) store.minimize();
}
