import { getDesktopShell } from '@/session/desktop-shell';

/** This page is the window of one mini app. */
export const isMiniAppWindow = (): boolean => Boolean(getDesktopShell()?.miniAppWindow);

export function canOpenMiniAppWindows(): boolean {
  const shell = getDesktopShell();
  return Boolean(shell?.openMiniAppWindow && !shell.miniAppWindow);
}

/** Null for no answer, from whatever cause. */
export async function delegateToMainWindow(action: string, payload: object | null = null): Promise<unknown> {
  try {
    return (await getDesktopShell()?.miniAppWindow?.delegate(action, payload)) ?? null;
  } catch {
    return null;
  }
}
