import { getAppState } from '@/platform/app-state';
import { getDesktopShell } from '@/session/desktop-shell';
import { isCallInFront, useCallStore } from '../../call-store';
import { isMiniAppInFront, useMiniAppStore } from '../../mini-app-store';
import { messageState } from '../state';
import { timelineOf } from '../timeline/timelines';

/** Returns true on platforms without window focus. */
const isWindowFocused = () =>
  typeof document === 'undefined' || typeof document.hasFocus !== 'function' || document.hasFocus();

/** Returns whether the user may be looking at the app right now. */
export const isAppInView = (): boolean =>
  !getDesktopShell()?.isWindowHidden() && getAppState() === 'active' && isWindowFocused();

/** Returns whether the user may be looking at this chat right now. */
export const isChatInView = (conversationId: string): boolean =>
  messageState.getState().activeConversationId === conversationId &&
  !isMiniAppInFront(useMiniAppStore.getState()) &&
  !isCallInFront(useCallStore.getState()) &&
  isAppInView();

/** Returns whether the newest messages of the active chat would be on the screen. */
export const isAtLiveEnd = (conversationId: string): boolean =>
  messageState.getState().activeConversationAtBottom && !timelineOf(conversationId)?.hasMoreNewer;
