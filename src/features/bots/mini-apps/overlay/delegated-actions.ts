/** What mini app windows delegate to the main window, which owns the screens and refreshes the tokens. */
import { isDecoyMode } from '@/core/current-account';
import { openOrDraftDirectChat } from '@/features/navigation/open-chat';
import type { MiniAppSharedUser, MiniAppUsersRequest } from '@/model/types/bots';
import { refreshAccessTokenNow } from '@/session/api-client';
import type { MiniAppDelegateRequest } from '@/session/desktop-shell';
import { confirmAndShareToFeed } from '@/store/publish-to-feed';
import { openMiniAppInternalLink } from '../bridge/client-actions';
import { asString, type EventFields, parseEventFields } from '../bridge/event-fields';

interface DelegatedAction {
  payload: EventFields;
  session: EventFields;
  askForUsers: AskForUsers;
}

type AskForUsers = (request: MiniAppUsersRequest) => Promise<MiniAppSharedUser[] | null>;

const ACTIONS: Record<string, (action: DelegatedAction) => unknown> = {
  refreshToken: refreshAccessTokenNow,
  async openBotChat({ session }) {
    await openOrDraftDirectChat(asString(session.botUserId));
    return true;
  },
  openInternalLink: ({ payload }) => openMiniAppInternalLink(asString(payload.path)),
  shareToFeed: ({ payload: { text }, session }) =>
    typeof text === 'string' ? confirmAndShareToFeed(text, [], asString(session.sessionId)) : 'failed',
  requestUsers: ({ payload: { request }, askForUsers }) =>
    request ? askForUsers(request as MiniAppUsersRequest) : null,
};

/** Returns null on any failure. */
export async function runDelegatedAction(
  { action, payload, session }: MiniAppDelegateRequest,
  askForUsers: AskForUsers,
): Promise<unknown> {
  if (isDecoyMode() || !Object.hasOwn(ACTIONS, action)) return null;
  try {
    return await ACTIONS[action]!({
      payload: parseEventFields(payload),
      session: parseEventFields(session),
      askForUsers,
    });
  } catch {
    return null;
  }
}
