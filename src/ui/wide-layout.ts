import { useFocusEffect } from 'expo-router';
import {
  type ComponentType,
  createContext,
  createElement,
  useCallback,
  useContext,
  useEffect,
  useEffectEvent,
} from 'react';
import { useWindowDimensions } from 'react-native';
import { useWideListWidthStore, useWidePaneStore, type WidePageId } from '@/store/layout-store';
import { useWideLayout } from './freeze-layout';
import { goToTab } from './go-to-tab';
import {
  chatListWidth,
  DETAIL_POPUP_MIN_WIDTH,
  largestChatListWidth,
  WIDE_LAYOUT_MIN_WIDTH,
  WIDE_RAIL_WIDTH,
  type WideFeedGeometry,
  wideFeedGeometry,
} from './wide-measures';

export {
  type JoinPreview,
  type ListFolder,
  SETTINGS_PAGES,
  useWideListWidthStore,
  useWidePaneStore,
  type WidePageId,
} from '@/store/layout-store';
export { useWideLayout } from './freeze-layout';
export * from './wide-measures';

/**
 * Returns whether detail screens open as cards. That also applies to windows too narrow for the wide layout.
 */
export function useDetailPopupLayout(): boolean {
  return useWindowDimensions().width >= DETAIL_POPUP_MIN_WIDTH;
}

/** Returns the width for this window. The width in `useWideListWidthStore` has no effect yet. */
export function useWideChatListWidth(): number {
  const hydrate = useWideListWidthStore((state) => state.hydrate);
  useWideListWidthStore((state) => state.width);
  useEffect(hydrate, [hydrate]);
  return chatListWidth(useWindowDimensions().width);
}

/**
 * Returns the width of the right pane. If the window becomes too narrow for both while something is open, the
 * pane covers the list.
 */
export function useWidePaneWidth(): number {
  const { width } = useWindowDimensions();
  const listWidth = useWideChatListWidth();
  return width < WIDE_LAYOUT_MIN_WIDTH ? width : width - listWidth;
}

export function useWideListMaxWidth(): number {
  return largestChatListWidth(useWindowDimensions().width);
}

/** Returns whether a side rail replaces the tab bar. Always false: the wide layout keeps the bar, too. */
export function useWideNavRail(): boolean {
  useWindowDimensions();
  return false;
}

export function useWideFeedGeometry(): WideFeedGeometry {
  const { width } = useWindowDimensions();
  return wideFeedGeometry(width, useWideNavRail() ? WIDE_RAIL_WIDTH : 0);
}

/** True inside a settings page in the right pane. */
export const WidePageContext = createContext(false);

export function useIsEmbeddedPage(): boolean {
  return useContext(WidePageContext);
}

/**
 * For routes that a wide window shows in its right pane: calls `openInPane` there, and returns true. The
 * route itself then renders nothing.
 */
export function usePaneRedirect(openInPane: () => void): boolean {
  const isWide = useWideLayout();
  const isEmbedded = useIsEmbeddedPage();
  const shouldRedirect = isWide && !isEmbedded;
  const onRedirect = useEffectEvent(openInPane);
  // Only once the route has the focus: if the window becomes wide below another screen, that screen stays.
  useFocusEffect(
    useCallback(() => {
      if (shouldRedirect) onRedirect();
    }, [shouldRedirect]),
  );
  return shouldRedirect;
}

/** Like `usePaneRedirect`, for settings pages. */
export const useWidePageRedirect = (page: WidePageId): boolean =>
  usePaneRedirect(() => {
    useWidePaneStore.getState().openPage(page);
    goToTab('profile');
  });

/** Creates the route of a settings page. */
export const createSettingsRoute = (id: WidePageId, Page: ComponentType) =>
  function WidePageScreen() {
    return useWidePageRedirect(id) ? null : createElement(Page);
  };
