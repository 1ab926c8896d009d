import { useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { GestureDetector } from 'react-native-gesture-handler';
import Animated, { useSharedValue } from 'react-native-reanimated';
import { isMiniAppWindow } from '@/features/mini-app-launch/desktop-windows';
import { useAppLockStore } from '@/store/app-lock-store';
import {
  MINI_APP_BAR_HEIGHT,
  type MiniAppEntry,
  selectMiniAppEntry,
  useMiniAppStore,
} from '@/store/mini-app-store';
import { addUnsavedWork } from '@/store/unsaved-work';
import { useBackPress } from '@/ui/back-press';
import { Backdrop } from '@/ui/backdrop';
import { Cover } from '@/ui/cover';
import { inertRef } from '@/ui/inert-ref';
import { useTheme } from '@/ui/theme/use-theme';
import { MiniAppUserPicker } from '../../mini-app-user-picker';
import { isInFront } from '../bridge/in-view';
import { MiniAppMenu } from '../bridge/mini-app-menu';
import type { MiniAppWebViewHandle } from '../bridge/mini-app-web-view-props';
import { useMiniAppBridge } from '../bridge/use-mini-app-bridge';
import { BottomButtons } from './bottom-buttons';
import { getMiniAppColors } from './colors';
import { ContentGesture } from './content-gesture';
import { FloatingControls, OverlayHeader } from './controls';
import { MiniAppPage } from './mini-app-page';
import { getSheetGeometry, type SheetGeometry } from './sheet-geometry';
import { useAvailableSpace } from './use-available-space';
import { useNavigationBar } from './use-navigation-bar';
import { useSheetDrag } from './use-sheet-drag';
import { useSheetPosition } from './use-sheet-position';

export function MiniAppOverlay({ sessionId }: { sessionId: string }) {
  const entry = useMiniAppStore((state) => selectMiniAppEntry(state, sessionId));
  return entry ? <OpenMiniApp entry={entry} /> : null;
}

/**
 * One mini app as a sheet, a popup, in full screen or hidden. All modes use the same views in the same order,
 * because a page that moves in the tree reloads.
 */
function OpenMiniApp({ entry }: { entry: MiniAppEntry }) {
  const { session, ui, reloadKey } = entry;
  const { sessionId } = session;
  const isSeparateWindow = isMiniAppWindow();
  const isActive = useMiniAppStore((state) => state.activeId === sessionId);
  const isHidden = !useMiniAppStore((state) => isInFront(state, sessionId));
  const isLocked = useAppLockStore((state) => state.locked);
  const theme = useTheme();
  const colors = getMiniAppColors(entry, theme);

  const { area, measure } = useAvailableSpace(isHidden);
  const { width, insets } = area;
  const sheet = getSheetGeometry(area, ui);

  const page = useRef<MiniAppWebViewHandle>(null);
  const isPageAtTop = useSharedValue(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new key means a new page
  useEffect(() => isPageAtTop.set(true), [isPageAtTop, reloadKey]);
  const bridge = useMiniAppBridge({
    session,
    ui,
    page,
    isActive,
    isHidden,
    viewportHeight: sheet.viewport,
    insets,
    setScrolledToTop: (isAtTop) => isPageAtTop.set(isAtTop),
  });

  // Closing the browser tab or window would lose the mini app's unsaved work, too.
  useEffect(() => (ui.closingConfirmation ? addUnsavedWork() : undefined), [ui.closingConfirmation]);

  const [isMenuOpen, setMenuOpen] = useState(false);
  if (isHidden && isMenuOpen) setMenuOpen(false);
  const goBackOrClose = () => (ui.backButtonVisible ? bridge.send('back_button_pressed') : bridge.close());
  useBackPress(!isHidden, () => (isMenuOpen ? setMenuOpen(false) : goBackOrClose()));
  useNavigationBar(!isHidden, session.launchScreen?.navBarAlways ?? false);

  const { dragY, headerDrag, dragHandlers } = useSheetDrag(sessionId, area.height);
  const heightAboveBar = Math.max(0, area.height - sheet.top - insets.bottom - MINI_APP_BAR_HEIGHT);
  const { layerStyle, sheetStyle } = useSheetPosition({ isActive, isHidden, heightAboveBar, dragY });
  const minimize = () => useMiniAppStore.getState().minimize();
  const controls = {
    session,
    colors,
    hasBackButton: ui.backButtonVisible,
    isSeparateWindow,
    onBackOrClose: goBackOrClose,
    onMinimize: minimize,
    onMenu: () => setMenuOpen(true),
  };
  const isAppVisibleBehind = !isSeparateWindow && (sheet.isPopup || !(ui.expanded || ui.fullscreen));

  return (
    <Animated.View style={[styles.container, layerStyle]}>
      {isHidden || isAppVisibleBehind ? null : <Cover />}
      <View
        ref={inertRef(isHidden)}
        role="dialog"
        aria-label={session.botName}
        aria-modal={!isHidden}
        style={[
          styles.layer,
          sheet.isPopup && styles.centred,
          { paddingBottom: sheet.bottomInset, pointerEvents: isHidden ? 'none' : 'auto' },
        ]}
        onLayout={measure}
      >
        {isAppVisibleBehind ? <Backdrop label="Свернуть" style={styles.backdrop} onPress={minimize} /> : null}
        <Animated.View
          style={[
            { width: sheet.width, height: sheet.height, backgroundColor: colors.page },
            getShapeStyle(sheet, ui.fullscreen, isSeparateWindow),
            sheetStyle,
          ]}
        >
          {ui.fullscreen ? null : (
            <GestureDetector gesture={headerDrag}>
              <OverlayHeader {...controls} />
            </GestureDetector>
          )}
          <View style={styles.page}>
            <ContentGesture
              isEnabled={ui.verticalSwipes}
              isPageAtTop={isPageAtTop}
              dragHandlers={dragHandlers}
            >
              <MiniAppPage
                key={reloadKey}
                page={page}
                session={session}
                isReady={ui.ready}
                isHidden={isHidden}
                color={colors.page}
                onEvent={bridge.onEvent}
              />
            </ContentGesture>
          </View>
          {ui.fullscreen ? <FloatingControls {...controls} top={insets.top} /> : null}
          {sheet.buttonBar > 0 ? (
            <View style={{ height: sheet.buttonBar, backgroundColor: colors.buttonBar }}>
              <BottomButtons
                main={ui.mainButton}
                secondary={ui.secondaryButton}
                onMain={() => bridge.send('main_button_pressed')}
                onSecondary={() => bridge.send('secondary_button_pressed')}
              />
            </View>
          ) : null}
        </Animated.View>
        {isMenuOpen ? (
          <MiniAppMenu
            session={session}
            ui={ui}
            send={bridge.send}
            onClose={() => setMenuOpen(false)}
            {...getMenuOffsets(sheet, width, ui.fullscreen ? insets.top : 0)}
          />
        ) : null}
        {/* This is a modal. Opened behind the lock, or for a hidden page, it would cover whatever is in front. */}
        <MiniAppUserPicker
          request={isHidden || isLocked ? null : bridge.usersRequest}
          onDone={bridge.finishUsersRequest}
        />
      </View>
    </Animated.View>
  );
}

function getShapeStyle({ isPopup }: SheetGeometry, isFullscreen: boolean, isSeparateWindow: boolean) {
  if (isPopup) return styles.popup;
  return isFullscreen || isSeparateWindow ? styles.fullWindow : styles.sheet;
}

const MENU_INSET = { top: 48, right: 12 };

/** Positions the menu below the header buttons, at the right edge of the sheet. */
function getMenuOffsets({ top, width }: SheetGeometry, windowWidth: number, topInset: number) {
  const sheetMargin = (windowWidth - width) / 2;
  return { topOffset: top + topInset + MENU_INSET.top, rightOffset: sheetMargin + MENU_INSET.right };
}

const styles = StyleSheet.create({
  container: { ...StyleSheet.absoluteFill, pointerEvents: 'box-none' },
  layer: {
    flex: 1,
    justifyContent: 'flex-end',
    // Almost transparent: only a view with a background keeps gestures from the screens below.
    backgroundColor: 'rgba(0,0,0,0.004)',
  },
  centred: { justifyContent: 'center' },
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0,0,0,0.45)', cursor: 'auto' },
  sheet: { alignSelf: 'center', overflow: 'hidden', borderTopLeftRadius: 16, borderTopRightRadius: 16 },
  popup: { alignSelf: 'center', overflow: 'hidden', borderRadius: 16 },
  fullWindow: { alignSelf: 'center', overflow: 'hidden' },
  page: { flex: 1 },
});
