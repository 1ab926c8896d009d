/** Messages of groups that somebody puts into the feed of those who can read them. */
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { defineRoutes } from '../core/routes.ts';
import { checkLeads, enterChat, viewerIds } from './chats.ts';
import { checkMayAct } from './messages-rights.ts';
import { markChanged, seenMessage } from './messages-store.ts';

export const feedRoutes = defineRoutes((api) => {
  api.put('/conversations/:id/messages/:messageId/feed', ({ core, account, params }) => {
    setFeedTime(core, params.id, params.messageId, account.id, core.clock.iso());
  });

  api.delete('/conversations/:id/messages/:messageId/feed', ({ core, account, params }) => {
    setFeedTime(core, params.id, params.messageId, account.id, null);
  });
});

function setFeedTime(
  core: Core,
  conversationId: string,
  messageId: string,
  userId: string,
  feedAt: string | null,
) {
  const seat = enterChat(core, conversationId, userId);
  const message = seenMessage(core, seat, messageId, { isAlive: true });
  checkMayAct(core, seat);
  if (seat.chat.kind !== 'group' || message.contentKind !== 'STANDARD') throw fail(403, 'not for the feed');
  if (message.senderId !== userId) checkLeads(seat);
  if ((message.feedAt === null) === (feedAt === null)) return;
  core.db.transaction(() => {
    core.db.run('UPDATE messages SET feedAt = ? WHERE id = ?', feedAt, message.id);
    markChanged(core, seat.chat.id, message.id);
  });
  core.events.sendToAccounts(viewerIds(core, seat.chat.id, message.sequence), 'message.feed_changed', {
    conversationId: seat.chat.id,
    messageId: message.id,
    feedAt,
  });
}
