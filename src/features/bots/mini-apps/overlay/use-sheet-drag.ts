import { type PanGestureActiveEvent, usePanGesture } from 'react-native-gesture-handler';
import { useSharedValue, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { isMiniAppWindow } from '@/features/mini-app-launch/desktop-windows';
import { selectMiniAppEntry, useMiniAppStore } from '@/store/mini-app-store';
import { resolveDragEnd } from './sheet-gesture-rules';

/** Distance a finger moves before a drag starts. */
export const DRAG_START = 12;
const RETURN_ANIMATION = { duration: 180 };

/** Lets the sheet follow a finger down. On release it returns, and may expand or minimise. */
export function useSheetDrag(sessionId: string, areaHeight: number) {
  const dragY = useSharedValue(0);
  const finishDrag = (distance: number) => applyDragEnd(sessionId, distance, areaHeight);
  const onUpdate = ({ translationY }: PanGestureActiveEvent) => {
    'worklet';
    dragY.set(Math.max(0, translationY));
  };
  const onDeactivate = ({ translationY, canceled }: PanGestureActiveEvent & { canceled: boolean }) => {
    'worklet';
    dragY.set(withTiming(0, RETURN_ANIMATION));
    if (!canceled) scheduleOnRN(finishDrag, translationY);
  };
  const headerDrag = usePanGesture({ activeOffsetY: [-DRAG_START, DRAG_START], onUpdate, onDeactivate });
  return { dragY, headerDrag, dragHandlers: { onUpdate, onDeactivate } };
}

export type SheetDragHandlers = ReturnType<typeof useSheetDrag>['dragHandlers'];

function applyDragEnd(sessionId: string, distance: number, areaHeight: number) {
  const store = useMiniAppStore.getState();
  const isExpanded = selectMiniAppEntry(store, sessionId)?.ui.expanded ?? true;
  const outcome = resolveDragEnd(distance, areaHeight, isExpanded);
  if (outcome === 'expand') store.updateUi({ expanded: true }, sessionId);
  if (outcome === 'minimize' && !isMiniAppWindow()) store.minimize();
}
