import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { EdgeInsets } from 'react-native-safe-area-context';
import { closeMiniApp } from '@/features/mini-app-launch/close-mini-app';
import type { MiniAppSession, MiniAppSharedUser, MiniAppUsersRequest } from '@/model/types/bots';
import { useAppAlertStore } from '@/store/alert-store';
import type { MiniAppUi } from '@/store/mini-app-store';
import { MINI_APP_HEADER_HEIGHT } from '../overlay/sheet-geometry';
import { closeOnBotResponse } from './close-on-bot-response';
import type { MiniAppBridgeContext, SourcePage } from './context';
import { handleBridgeEvent } from './events';
import type { MiniAppWebViewHandle } from './mini-app-web-view-props';
import { createScreenActions } from './screen-actions';

interface BridgeOptions {
  session: MiniAppSession;
  ui: MiniAppUi;
  page: RefObject<MiniAppWebViewHandle | null>;
  /** The last mini app in the foreground, even while minimised to the bar. */
  isActive: boolean;
  isHidden: boolean;
  /** Height of the page, in points. */
  viewportHeight: number;
  insets: EdgeInsets;
  setScrolledToTop(atTop: boolean): void;
}

/** Connects a mini app's page to the client: handles its events and reports size and visibility to it. */
export function useMiniAppBridge(options: BridgeOptions) {
  const { session, ui, page, isActive, isHidden, viewportHeight, insets } = options;
  const { sessionId } = session;
  const users = useUsersRequest();
  const context: MiniAppBridgeContext = {
    session,
    send: (eventType, eventData, origin) => page.current?.send(eventType, eventData, origin),
    close: (closeOptions) => void closeMiniApp(sessionId, closeOptions),
    viewport: { height: viewportHeight, isExpanded: ui.expanded },
    safeArea: {
      top: ui.fullscreen ? insets.top : 0,
      bottom: insets.bottom,
      left: insets.left,
      right: insets.right,
    },
    contentSafeArea: { top: ui.fullscreen ? MINI_APP_HEADER_HEIGHT : 0, bottom: 0, left: 0, right: 0 },
    setScrolledToTop: options.setScrolledToTop,
    answerMediaRequest: (id, isAllowed, origin) => page.current?.answerMediaRequest(id, isAllowed, origin),
    ...createScreenActions(sessionId, users.ask),
  };

  const sendVisibility = useEffectEvent(() => context.send('visibility_changed', { is_visible: !isHidden }));
  const sendSafeAreas = useEffectEvent(() => {
    context.send('safe_area_changed', context.safeArea);
    context.send('content_safe_area_changed', context.contentSafeArea);
  });
  const sendViewport = useEffectEvent(() =>
    context.send('viewport_changed', {
      height: viewportHeight,
      is_expanded: ui.expanded,
      is_state_stable: true,
    }),
  );
  // biome-ignore-start lint/correctness/useExhaustiveDependencies: each notifies the page of one change
  useEffect(() => sendVisibility(), [isHidden]);
  useEffect(() => sendSafeAreas(), [ui.fullscreen, insets.top, insets.bottom, insets.left, insets.right]);
  useEffect(() => sendViewport(), [viewportHeight, ui.expanded]);
  // biome-ignore-end lint/correctness/useExhaustiveDependencies: see above

  // Dismisses the mini app's open dialogs when it is hidden or closed.
  const dismissDialogs = useEffectEvent(() => {
    useAppAlertStore.getState().withdraw(sessionId);
    users.finish(null);
  });
  useEffect(() => (isHidden ? undefined : () => dismissDialogs()), [isHidden]);
  useEffect(() => (isActive ? closeOnBotResponse(session) : undefined), [isActive, session]);

  return {
    send: context.send,
    close: context.close,
    onEvent: (eventType: string, eventData: unknown, sourcePage: SourcePage) =>
      void handleBridgeEvent(context, eventType, eventData, sourcePage),
    usersRequest: users.request,
    finishUsersRequest: users.finish,
  };
}

type Resolve = (users: MiniAppSharedUser[] | null) => void;

/** Holds one request at a time. A new one resolves the previous one with null. */
export function useUsersRequest() {
  const [request, setRequest] = useState<MiniAppUsersRequest | null>(null);
  // A ref, because requests may follow each other faster than renders.
  const pendingResolve = useRef<Resolve>(null);
  const finish = (users: MiniAppSharedUser[] | null) => {
    pendingResolve.current?.(users);
    pendingResolve.current = null;
    setRequest(null);
  };
  useEffect(() => () => pendingResolve.current?.(null), []);
  return {
    request,
    ask: (newRequest: MiniAppUsersRequest) =>
      new Promise<MiniAppSharedUser[] | null>((resolve) => {
        finish(null);
        pendingResolve.current = resolve;
        setRequest(newRequest);
      }),
    finish,
  };
}
