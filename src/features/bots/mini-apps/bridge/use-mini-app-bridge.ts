import { type RefObject, useEffect, useEffectEvent, useState } from 'react';
import type { EdgeInsets } from 'react-native-safe-area-context';
import { delegateToMainWindow, isMiniAppWindow } from '@/features/mini-app-launch/desktop-windows';
import { openPage } from '@/features/mini-app-launch/pages';
import type { MiniAppSession, MiniAppSharedUser, MiniAppUsersRequest } from '@/model/types/bots';
import type { MiniAppUi } from '@/store/mini-app-store';
import { MINI_APP_HEADER_HEIGHT } from '../overlay/sheet-geometry';
import { awaitBotAnswer } from './bot-answer';
import { closeMiniApp, confirmAndShareToFeed, openMiniAppInternalLink, showPopup } from './client-actions';
import type { FeedShare, MiniAppBridgeContext, SpeakingPage } from './context';
import { handleBridgeEvent } from './events';
import type { MiniAppWebViewHandle } from './mini-app-web-view-props';

interface MiniAppView {
  session: MiniAppSession;
  ui: MiniAppUi;
  page: RefObject<MiniAppWebViewHandle | null>;
  /** The last one in front, also while it waits in the bar. */
  isActive: boolean;
  isHidden: boolean;
  /** Of the page, in points. */
  viewportHeight: number;
  insets: EdgeInsets;
  setScrolledToTop(atTop: boolean): void;
}

/** Joins the page of one mini app with the client: hears it, answers it, and tells it how it is shown. */
export function useMiniAppBridge(view: MiniAppView) {
  const { session, ui, page, isActive, isHidden, viewportHeight, insets } = view;
  const { sessionId } = session;
  const users = useUsersRequest();
  const context: MiniAppBridgeContext = {
    session,
    send: (eventType, eventData, origin) => page.current?.send(eventType, eventData, origin),
    close: (skipConfirm) => closeMiniApp(sessionId, skipConfirm),
    openExternalLink: openPage,
    showPopup,
    viewport: { height: viewportHeight, isExpanded: ui.expanded },
    safeArea: {
      top: ui.fullscreen ? insets.top : 0,
      bottom: insets.bottom,
      left: insets.left,
      right: insets.right,
    },
    contentSafeArea: { top: ui.fullscreen ? MINI_APP_HEADER_HEIGHT : 0, bottom: 0, left: 0, right: 0 },
    setScrolledToTop: view.setScrolledToTop,
    answerMediaRequest: (id, isAllowed, origin) => page.current?.answerMediaRequest(id, isAllowed, origin),
    ...(isMiniAppWindow() ? MAIN_WINDOW : { ...HERE, requestUsers: users.ask }),
  };

  const tellVisibility = useEffectEvent(() => context.send('visibility_changed', { is_visible: !isHidden }));
  const tellSafeAreas = useEffectEvent(() => {
    context.send('safe_area_changed', context.safeArea);
    context.send('content_safe_area_changed', context.contentSafeArea);
  });
  const tellViewport = useEffectEvent(() =>
    context.send('viewport_changed', {
      height: viewportHeight,
      is_expanded: ui.expanded,
      is_state_stable: true,
    }),
  );
  // biome-ignore-start lint/correctness/useExhaustiveDependencies: each tells the page what has changed
  useEffect(() => tellVisibility(), [isHidden]);
  useEffect(() => tellSafeAreas(), [ui.fullscreen, insets.top, insets.bottom, insets.left, insets.right]);
  useEffect(() => tellViewport(), [viewportHeight, ui.expanded]);
  // biome-ignore-end lint/correctness/useExhaustiveDependencies: see above

  useEffect(() => (isActive ? awaitBotAnswer(session) : undefined), [isActive, session]);

  return {
    send: context.send,
    close: context.close,
    onEvent: (eventType: string, eventData: unknown, from: SpeakingPage) =>
      void handleBridgeEvent(context, eventType, eventData, from),
    /** For the users picker. */
    usersRequest: users.request,
    finishUsersRequest: users.finish,
  };
}

const HERE = {
  openInternalLink: (path: string) => void openMiniAppInternalLink(path),
  shareToFeed: confirmAndShareToFeed,
};

/** The window of a single mini app has no other screens. */
const MAIN_WINDOW = {
  openInternalLink: (path: string) => void delegateToMainWindow('openInternalLink', { path }),
  shareToFeed: async (text: string) =>
    ((await delegateToMainWindow('shareToFeed', { text })) as FeedShare | null) ?? 'failed',
  requestUsers: async (request: MiniAppUsersRequest) =>
    (await delegateToMainWindow('requestUsers', { request })) as MiniAppSharedUser[] | null,
};

type Answer = (users: MiniAppSharedUser[] | null) => void;

/** A new request is the answer to the one before: nobody. */
export function useUsersRequest() {
  const [pending, setPending] = useState<{ request: MiniAppUsersRequest; answer: Answer } | null>(null);
  useEffect(() => () => pending?.answer(null), [pending]);
  return {
    request: pending?.request ?? null,
    ask: (request: MiniAppUsersRequest) =>
      new Promise<MiniAppSharedUser[] | null>((answer) => setPending({ request, answer })),
    finish(users: MiniAppSharedUser[] | null) {
      pending?.answer(users);
      setPending(null);
    },
  };
}
