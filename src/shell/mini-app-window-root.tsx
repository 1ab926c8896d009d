import { useEffect } from 'react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { MiniAppOverlays } from '@/features/bots/mini-apps/overlay/mini-app-overlays';
import { delegateToMainWindow } from '@/features/mini-app-launch/desktop-windows';
import type { MiniAppSession } from '@/model/types/bots';
import { letOtherTabsNotify } from '@/platform/notifications';
import { onSecureItemChange } from '@/platform/secure-store';
import { setUnauthorizedHandler } from '@/session/api-client';
import { getDesktopShell } from '@/session/desktop-shell';
import { getAppLockChange, SecureVaultKeys } from '@/session/secure-vault';
import { hydrateSessionForHeadless } from '@/store/auth-store';
import { useMiniAppStore } from '@/store/mini-app-store';
import { GestureRoot } from '@/ui/gesture-root';
import { KeyboardRoot } from '@/ui/keyboard-animation';
import { useTheme } from '@/ui/theme/use-theme';
import { AppAlertHost } from './alert-host';
import { releaseSplash } from './splash';

/** Root of a desktop window that shows one mini app. */
export function MiniAppWindowRoot() {
  const { colors } = useTheme();
  useEffect(() => void openSession(), []);
  return (
    <GestureRoot style={{ flex: 1, backgroundColor: colors.background }}>
      <KeyboardRoot>
        <SafeAreaProvider>
          <MiniAppOverlays />
          <AppAlertHost />
        </SafeAreaProvider>
      </KeyboardRoot>
    </GestureRoot>
  );
}

async function openSession() {
  releaseSplash();
  letOtherTabsNotify();
  // If two windows refreshed the same tokens, each would invalidate the other's.
  setUnauthorizedHandler(async () => (await delegateToMainWindow('refreshToken')) === true);
  const ownWindow = getDesktopShell()!.miniAppWindow!;
  const session = ownWindow.session() as MiniAppSession | null;
  if (!session || !(await hydrateSessionForHeadless())) return ownWindow.close();
  // The window shows the real account, so it closes when the decoy PIN is entered in the main window.
  onSecureItemChange(async (name) => {
    if (name === SecureVaultKeys.appLockChange && (await getAppLockChange())?.decoyMode) ownWindow.close();
  });
  useMiniAppStore.getState().open(session);
  useMiniAppStore.subscribe(({ activeId }) => {
    if (activeId === null) ownWindow.close();
  });
}
