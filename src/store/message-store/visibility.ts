import { getAppState } from '@/platform/app-state';
import { getDesktopShell } from '@/session/desktop-shell';
import type { MessageStoreState } from './types';

/** True where the host knows no window focus. */
const isWindowFocused = () =>
  typeof document === 'undefined' || typeof document.hasFocus !== 'function' || document.hasFocus();

export const isAppInFront = () => getAppState() === 'active' && isWindowFocused();

/** Whether somebody can be looking at the chat right now. */
export function isChatInView(
  state: Pick<MessageStoreState, 'activeConversationId'>,
  conversationId: string,
): boolean {
  const shell = getDesktopShell();
  return state.activeConversationId === conversationId && !shell?.isWindowHidden() && isAppInFront();
}
