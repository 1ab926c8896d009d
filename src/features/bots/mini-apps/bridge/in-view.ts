import { isMiniAppWindow } from '@/features/mini-app-launch/desktop-windows';
import { useAppLockStore } from '@/store/app-lock-store';
import { isCallInFront, useCallStore } from '@/store/call-store';
import { useMiniAppStore } from '@/store/mini-app-store';

/** Also true behind the app lock. Mini app windows have no bar to minimise to. */
export const isInFront = (
  { activeId, minimized }: Pick<ReturnType<typeof useMiniAppStore.getState>, 'activeId' | 'minimized'>,
  sessionId: string,
): boolean => activeId === sessionId && (!minimized || isMiniAppWindow());

export const isInView = (sessionId: string): boolean =>
  isInFront(useMiniAppStore.getState(), sessionId) &&
  !useAppLockStore.getState().locked &&
  !isCallInFront(useCallStore.getState());
