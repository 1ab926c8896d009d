import { getDesktopShell } from '@/session/desktop-shell';

/** Returns whether this page is a mini app window. */
export const isMiniAppWindow = (): boolean => Boolean(getDesktopShell()?.miniAppWindow);

export function canOpenMiniAppWindows(): boolean {
  const shell = getDesktopShell();
  return Boolean(shell?.openMiniAppWindow && !shell.miniAppWindow);
}

/** Returns null if there is no response, for whatever reason. */
export async function delegateToMainWindow(action: string, payload: object | null = null): Promise<unknown> {
  try {
    return (await getDesktopShell()?.miniAppWindow?.delegate(action, payload)) ?? null;
  } catch {
    return null;
  }
}
