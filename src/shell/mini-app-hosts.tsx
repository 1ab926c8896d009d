import { usePathname } from 'expo-router';
import { type ReactNode, useContext } from 'react';
import { StyleSheet, View } from 'react-native';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
import { getDesktopShell } from '@/session/desktop-shell';
import { isMiniAppInFront, useMiniAppBarOffset, useMiniAppStore } from '@/store/mini-app-store';
import { inertRef, lockedRef } from '@/ui/inert-ref';
import { useKeyboardAnimation } from '@/ui/keyboard-animation';
import { lazyComponent } from '@/ui/lazy-component';
import { LockedContext } from '@/ui/window-layers';

const MiniAppLayers = lazyComponent(() =>
  import('@/features/bots/mini-apps/overlay/mini-app-layers').then((file) => file.MiniAppLayers),
);
const MiniAppWindowsHost = lazyComponent(() =>
  import('@/features/bots/mini-apps/overlay/mini-app-windows-host').then((file) => file.MiniAppWindowsHost),
);

/** Mini apps over every screen. Below the lock their pages keep running, but cannot be reached. */
export function MiniAppHosts() {
  const isLocked = useContext(LockedContext);
  const isNeeded = useMiniAppStore(({ activeId, launching }) => activeId !== null || launching !== null);
  const hasWindows = Boolean(getDesktopShell()?.onMiniAppDelegate);
  return (
    <View ref={inertRef(isLocked)} style={styles.layer}>
      {isNeeded ? <MiniAppLayers /> : null}
      {hasWindows ? <MiniAppWindowsHost /> : null}
    </View>
  );
}

/**
 * Ends every screen above the bar of the minimised mini apps, which a phone's keyboard covers. While a mini
 * app is in front, no key press reaches the screens.
 */
export function MiniAppBarInset({ children }: { children: ReactNode }) {
  const offset = useMiniAppBarOffset();
  const isCovered = useMiniAppStore(isMiniAppInFront);
  const isLocked = useContext(LockedContext);
  const isForwarding = usePathname() === '/forward'; // the bar is hidden there
  const { height: keyboard } = useKeyboardAnimation(); // negative while the keyboard is open
  const insetStyle = useAnimatedStyle(() => ({
    paddingBottom: isForwarding ? 0 : Math.max(0, offset + keyboard.get()),
  }));
  return (
    <Animated.View style={[styles.fill, insetStyle]}>
      <View style={styles.fill} ref={lockedRef(isLocked)}>
        <View style={styles.fill} ref={inertRef(isCovered)}>
          {children}
        </View>
      </View>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  layer: { ...StyleSheet.absoluteFill, zIndex: 0, overflow: 'hidden', pointerEvents: 'box-none' },
});
