import { ThemeProvider } from 'expo-router';
import { StatusBar } from 'expo-status-bar';
import { setBackgroundColorAsync } from 'expo-system-ui';
import { useEffect, useState } from 'react';
import { ActivityIndicator, View } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { AudioPlayerLayout } from '@/features/media/playback/audio-player-layout';
import { isMiniAppWindow } from '@/features/mini-app-launch/desktop-windows';
import { setNavigationBarStyle } from '@/platform/navigation-bar';
import { useAppLockStore } from '@/store/app-lock-store';
import { useAuthStore } from '@/store/auth-store';
import { noteHiddenChatsActivity } from '@/store/hidden-chats-store';
import { useFocusRecovery } from '@/ui/focus-recovery';
import { useFreezeLayout } from '@/ui/freeze-layout';
import { GestureRoot } from '@/ui/gesture-root';
import { KeyboardRoot } from '@/ui/keyboard-animation';
import { lazyComponent } from '@/ui/lazy-component';
import { useDefaultOrientationPolicy } from '@/ui/orientation';
import { isMouseDevice } from '@/ui/pointer';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { MediaToast } from '@/ui/toast-view';
import { useIsKeyboardVisible } from '@/ui/use-is-keyboard-visible';
import { LockedContext } from '@/ui/window-layers';
import { AppAlertHost } from './alert-host';
import { AppSheets } from './app-sheets';
import { CallBarInset } from './call-bar-inset';
import { CallLayer } from './call-layer';
import { InstallBanner } from './install-banner';
import { MediaDialogs } from './media-dialogs';
import { MiniAppBarInset, MiniAppHosts } from './mini-app-hosts';
import { navigationTheme } from './navigation-theme';
import { RouteStack } from './route-stack';
import { useStartupSteps } from './startup-steps';
import './full-device-alert';
import './reload-outdated-page';
import './server-listeners';
import '@/store/startup-snapshot';

const INDICATOR_DELAY_MS = 300;

const AppLockScreen = lazyComponent(() => import('./app-lock-screen').then((file) => file.AppLockScreen));
const MiniAppWindowRoot = lazyComponent(() =>
  import('./mini-app-window-root').then((file) => file.MiniAppWindowRoot),
);

export const RootLayout = () => (isMiniAppWindow() ? <MiniAppWindowRoot /> : <AppRootLayout />);

/** Surrounds every screen: runs the startup steps and renders what is above the screens. */
function AppRootLayout() {
  const styles = useStyles();
  const { colors, isDark } = useTheme();
  useStartupSteps();
  useDefaultOrientationPolicy();
  useFocusRecovery();
  useEffect(() => {
    setBackgroundColorAsync(colors.background).catch(() => {});
  }, [colors.background]);
  useEffect(() => setNavigationBarStyle(isDark), [isDark]);

  return (
    <GestureRoot style={styles.root} onTouchStart={noteHiddenChatsActivity}>
      <KeyboardRoot>
        <SafeAreaProvider>
          <ThemeProvider value={navigationTheme(colors, isDark)}>
            <StatusBar style={isDark ? 'light' : 'dark'} />
            <InstallBanner />
            <LockedScreens />
            <CallLayer />
            <Toast />
          </ThemeProvider>
        </SafeAreaProvider>
      </KeyboardRoot>
    </GestureRoot>
  );
}

/**
 * No screen requests anything before the session is known, and a signed-in app renders nothing before the
 * lock state has been read. The key changes with the decoy mode, so that no open menu, sheet or screen of one
 * mode remains in the other. App-wide dialogs wait behind the lock: a window opened after it would cover it.
 */
function LockedScreens() {
  const styles = useStyles();
  const session = useAuthStore((state) => state.status);
  const { locked, isRead, decoyMode } = useAppLockStore();
  const isSignedIn = session === 'authenticated';
  const isLocked = isSignedIn && locked;
  useEffect(() => {
    if (isSignedIn) void AppLockScreen.fetch(); // loaded in advance, because the app may lock while offline
  }, [isSignedIn]);
  // On a phone, rotating does not change the layout while the keyboard is open: the screen would be replaced
  // and the keyboard closed.
  useFreezeLayout(useIsKeyboardVisible() && !isMouseDevice());
  if (session === 'bootstrapping' || (isSignedIn && !isRead)) return <StartIndicator />;
  return (
    <>
      <LockedContext value={isLocked}>
        <CallBarInset>
          <MiniAppBarInset>
            <AudioPlayerLayout>
              <RouteStack key={decoyMode ? 'decoy' : 'real'} />
            </AudioPlayerLayout>
          </MiniAppBarInset>
          {isSignedIn ? <MiniAppHosts /> : null}
          <MediaDialogs />
        </CallBarInset>
      </LockedContext>
      {isLocked ? (
        <>
          {/* The lock's separate window may appear a moment after the screens. */}
          <View style={styles.cover} />
          <AppLockScreen />
        </>
      ) : (
        <CallBarInset>
          <AppSheets />
          <AppAlertHost />
        </CallBarInset>
      )}
    </>
  );
}

function Toast() {
  const isSignedIn = useAuthStore((state) => state.status === 'authenticated');
  const locked = useAppLockStore((state) => state.locked);
  return <MediaToast isLocked={isSignedIn && locked} />;
}

/** Shows a spinner only if the app starts slowly, usually because it has to wait for the server. */
function StartIndicator() {
  const styles = useStyles();
  const { colors } = useTheme();
  const [isLate, setLate] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLate(true), INDICATOR_DELAY_MS);
    return () => clearTimeout(timer);
  }, []);
  return <View style={styles.start}>{isLate ? <ActivityIndicator color={colors.accent} /> : null}</View>;
}

const useStyles = makeStyles((colors) => ({
  root: { flex: 1, backgroundColor: colors.background },
  start: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  cover: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, backgroundColor: colors.background },
}));
