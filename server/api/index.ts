/**
 * All feature modules. A new one adds its routes here, and its tables and background tasks if it has any.
 */

import type { Core } from '../core/core.ts';
import type { ClientEvents } from '../core/realtime.ts';
import type { Route } from '../core/routes.ts';
import { ACCOUNT_TABLES } from '../core/schema-accounts.ts';
import { MESSAGING_TABLES } from '../core/schema-messaging.ts';
import { appRoutes } from './app.ts';
import { attachmentRoutes } from './attachments.ts';
import { storageRoutes } from './attachments-storage.ts';
import { ATTACHMENT_TABLES, startAttachmentCleanup } from './attachments-store.ts';
import { transcriptRoutes } from './attachments-transcripts.ts';
import { authRoutes } from './auth.ts';
import { accountRoutes } from './auth-account.ts';
import { qrRoutes } from './auth-qr.ts';
import { registrationRoutes } from './auth-registration.ts';
import { botRoutes } from './bots.ts';
import { BOT_TABLES, botThreadRoutes } from './bots-threads.ts';
import { callRoutes } from './calls.ts';
import { callEvents, startCallMonitoring } from './calls-signalling.ts';
import { CALL_TABLES } from './calls-store.ts';
import { contactRoutes } from './contacts.ts';
import { conversationRoutes } from './conversations.ts';
import { deviceRoutes } from './devices.ts';
import { feedRoutes } from './feed.ts';
import { gifRoutes } from './gifs.ts';
import { groupRoutes } from './groups.ts';
import { memberRoutes } from './groups-members.ts';
import { inboxRoutes } from './inbox.ts';
import { accountKeyRoutes } from './keys-account.ts';
import { chatKeyRoutes } from './keys-chats.ts';
import { linkPreviewRoutes } from './link-previews.ts';
import { mapRoutes } from './maps.ts';
import { messageRoutes } from './messages.ts';
import { miniAppRoutes } from './mini-apps.ts';
import { miniAppPageRoutes } from './mini-apps-pages.ts';
import { MINI_APP_TABLES } from './mini-apps-sessions.ts';
import { parentalRoutes } from './parental.ts';
import { PARENTAL_TABLES, startParentalControlExpiry } from './parental-store.ts';
import { peopleRoutes } from './people.ts';
import { registerDirectory } from './register-directory.ts';
import { scheduledRoutes } from './scheduled.ts';
import { SCHEDULED_TABLES, startScheduledPosting } from './scheduled-store.ts';
import { SECRETARY_TABLES, secretaryRoutes } from './secretaries.ts';
import { spaceRoutes } from './spaces.ts';
import { spaceInvitationRoutes } from './spaces-invitations.ts';
import { spaceVisibilityRoutes } from './spaces-visibility.ts';
import { stickerRoutes } from './stickers.ts';
import { STICKER_TABLES } from './stickers-store.ts';

export const routes: Route[] = [
  ...authRoutes,
  ...qrRoutes,
  ...registrationRoutes,
  ...accountRoutes,
  ...deviceRoutes,
  ...accountKeyRoutes,
  ...chatKeyRoutes,
  ...peopleRoutes,
  ...contactRoutes,
  ...parentalRoutes,
  ...inboxRoutes,
  ...conversationRoutes,
  ...messageRoutes,
  ...scheduledRoutes,
  ...feedRoutes,
  ...linkPreviewRoutes,
  ...mapRoutes,
  ...stickerRoutes,
  ...gifRoutes,
  ...groupRoutes,
  ...memberRoutes,
  ...spaceRoutes,
  ...spaceInvitationRoutes,
  ...spaceVisibilityRoutes,
  ...attachmentRoutes,
  ...storageRoutes,
  ...transcriptRoutes,
  ...botRoutes,
  ...botThreadRoutes,
  ...secretaryRoutes,
  ...miniAppRoutes,
  ...miniAppPageRoutes,
  ...callRoutes,
  ...appRoutes,
];

/** Handlers for events that clients send over the real-time channel. */
export const clientEvents: ClientEvents = callEvents;

export const tables = [
  ACCOUNT_TABLES,
  MESSAGING_TABLES,
  PARENTAL_TABLES,
  SCHEDULED_TABLES,
  ATTACHMENT_TABLES,
  STICKER_TABLES,
  BOT_TABLES,
  SECRETARY_TABLES,
  MINI_APP_TABLES,
  CALL_TABLES,
].join('\n');

export function initFeatures(core: Core) {
  registerDirectory(core);
  startParentalControlExpiry(core);
  startScheduledPosting(core);
  startAttachmentCleanup(core);
  startCallMonitoring(core);
}
