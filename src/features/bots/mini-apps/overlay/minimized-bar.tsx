import Feather from '@expo/vector-icons/Feather';
import { usePathname } from 'expo-router';
import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { GestureDetector, usePanGesture } from 'react-native-gesture-handler';
import { withTiming } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { scheduleOnRN } from 'react-native-worklets';
import {
  MINI_APP_BAR_HEIGHT,
  type MiniAppEntry,
  selectMiniAppEntry,
  useMiniAppStore,
} from '@/store/mini-app-store';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { getMiniAppColors } from './colors';
import { MiniAppSwitcher } from './mini-app-switcher';
import { miniAppPull, NO_PULL } from './minimized-bar-pull';
import { shouldRestoreAfterPull } from './sheet-gesture-rules';
import { Grabber } from './sheet-header';
import { DRAG_START } from './use-sheet-drag';

const RETURN_ANIMATION = { duration: 160 };

/** Bar with the minimised mini apps, on every screen except /forward, which has its own buttons there. */
export function MiniAppMinimizedBar() {
  const entry = useMiniAppStore((state) =>
    state.minimized ? selectMiniAppEntry(state, state.activeId) : null,
  );
  const isForwarding = usePathname() === '/forward';
  return entry && !isForwarding ? <MinimizedBar entry={entry} /> : null;
}

function MinimizedBar({ entry }: { entry: MiniAppEntry }) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const colors = getMiniAppColors(entry, useTheme());
  const otherCount = useMiniAppStore((state) => state.entries.length - 1);
  const [isSwitcherOpen, setSwitcherOpen] = useState(false);
  const { botName } = entry.session;

  const restore = () => useMiniAppStore.getState().restore();
  // A page that requires confirmation before closing is restored instead.
  const close = () => (entry.ui.closingConfirmation ? restore() : useMiniAppStore.getState().close());
  const open = () => (otherCount > 0 ? setSwitcherOpen(true) : restore());
  return (
    <>
      <GestureDetector gesture={useBarPull(restore)}>
        <View
          style={[
            styles.bar,
            {
              height: MINI_APP_BAR_HEIGHT + bottom,
              paddingBottom: bottom,
              backgroundColor: colors.header,
            },
          ]}
        >
          <Pressable
            style={styles.area}
            onPress={open}
            accessibilityRole="button"
            accessibilityLabel={otherCount > 0 ? 'Открытые мини-приложения' : 'Развернуть мини-приложение'}
          >
            <Text style={[styles.title, { color: colors.title }]} numberOfLines={1}>
              {otherCount > 0 ? `${botName} и ещё ${otherCount}` : botName}
            </Text>
            <View style={styles.chevron}>
              <Feather name="chevron-up" size={22} color={colors.title} />
            </View>
          </Pressable>
          <IconButton
            icon="x"
            size={22}
            color={colors.title}
            style={styles.close}
            hitSlop={{ top: 0, right: 10, bottom: 0, left: 0 }}
            onPress={close}
            label="Закрыть мини-приложение"
          />
          <Grabber />
        </View>
      </GestureDetector>
      {isSwitcherOpen ? <MiniAppSwitcher onClose={() => setSwitcherOpen(false)} /> : null}
    </>
  );
}

/** Pulls the active sheet up from the bar, and restores it if pulled far enough. */
function useBarPull(restore: () => void) {
  return usePanGesture({
    activeOffsetY: [-DRAG_START, DRAG_START],
    onActivate: () => {
      'worklet';
      miniAppPull.set(0);
    },
    onUpdate: ({ translationY }) => {
      'worklet';
      miniAppPull.set(Math.max(0, -translationY));
    },
    onDeactivate: ({ translationY, canceled }) => {
      'worklet';
      if (canceled) miniAppPull.set(NO_PULL);
      else if (shouldRestoreAfterPull(-translationY)) scheduleOnRN(restore);
      else {
        miniAppPull.set(
          withTiming(0, RETURN_ANIMATION, (isFinished) => {
            'worklet';
            if (isFinished) miniAppPull.set(NO_PULL);
          }),
        );
      }
    },
  });
}

const useStyles = makeStyles((colors) => ({
  bar: {
    position: 'absolute',
    right: 0,
    bottom: 0,
    left: 0,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.border,
    borderTopLeftRadius: 16,
    borderTopRightRadius: 16,
  },
  area: { flex: 1, justifyContent: 'center' },
  title: { marginHorizontal: 64, fontSize: 17, lineHeight: 22, fontWeight: '600', textAlign: 'center' },
  chevron: { position: 'absolute', right: 16 },
  close: {
    position: 'absolute',
    top: 0,
    left: 4,
    width: 44,
    height: MINI_APP_BAR_HEIGHT,
    alignItems: 'center',
    justifyContent: 'center',
  },
}));
