import { getAppState } from '@/platform/app-state';
import { getDesktopShell } from '@/session/desktop-shell';
import { isCallInFront, useCallStore } from '../../call-store';
import { isMiniAppInFront, useMiniAppStore } from '../../mini-app-store';
import { messageState } from '../state';
import { timelineOf } from '../timeline/timelines';

/** True where the host knows no window focus. */
const isWindowFocused = () =>
  typeof document === 'undefined' || typeof document.hasFocus !== 'function' || document.hasFocus();

/** Whether somebody can be looking at the app right now. */
export const isAppInView = (): boolean =>
  !getDesktopShell()?.isWindowHidden() && getAppState() === 'active' && isWindowFocused();

/** The same for the chat. */
export const isChatInView = (conversationId: string): boolean =>
  messageState.getState().activeConversationId === conversationId &&
  !isMiniAppInFront(useMiniAppStore.getState()) &&
  !isCallInFront(useCallStore.getState()) &&
  isAppInView();

/** Whether the newest messages of the chat in front would be on the screen. */
export const isAtLiveEnd = (conversationId: string): boolean =>
  messageState.getState().activeConversationAtBottom && !timelineOf(conversationId)?.hasMoreNewer;
