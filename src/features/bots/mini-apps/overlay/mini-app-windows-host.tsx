import { useEffect, useEffectEvent } from 'react';
import { getDesktopShell, type MiniAppDelegateRequest } from '@/session/desktop-shell';
import { useAppLockStore } from '@/store/app-lock-store';
import { MiniAppUserPicker } from '../../mini-app-user-picker';
import { useUsersRequest } from '../bridge/use-mini-app-bridge';
import { runDelegatedAction } from './delegated-actions';

/** Runs in the desktop shell's main window and handles requests from mini app windows. */
export function MiniAppWindowsHost() {
  const isLocked = useAppLockStore((state) => state.locked);
  const users = useUsersRequest();
  const serve = useEffectEvent(async (request: MiniAppDelegateRequest) => {
    const result = await runDelegatedAction(request, users.ask);
    getDesktopShell()?.answerMiniAppDelegate?.(request.callId, result);
  });
  useEffect(() => getDesktopShell()?.onMiniAppDelegate?.((request) => void serve(request)), []);
  return <MiniAppUserPicker request={isLocked ? null : users.request} onDone={users.finish} />;
}
