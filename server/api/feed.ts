/** The feed: users' own posts, and what channels, bots, notices and groups contribute. */

import type { FeedPreferences } from '../../src/model/types/feed';
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { integer, optionalText, texts } from '../core/input.ts';
import { defineRoutes } from '../core/routes.ts';
import { assertOwnerOrAdmin } from './chat-access.ts';
import { getOrCreateChat } from './chats.ts';
import { describeSources, findSources, readFeed } from './feed-entries.ts';
import { assertSpaceMember } from './membership.ts';
import { assertCanInteract } from './messages-rights.ts';
import { markChanged, notifyViewers, requireMessageAccess } from './messages-store.ts';

const MAX_MUTED_CHATS = 1000;

export const feedRoutes = defineRoutes((api) => {
  api.get('/feed', ({ core, account, deviceId, query }) => {
    const spaceId = optionalText(query, 'spaceId', { max: 100 }) || undefined;
    if (spaceId) assertSpaceMember(core, spaceId, account.id);
    if (spaceId && deviceId && core.directory.isHiddenOn(deviceId, spaceId)) {
      throw fail(403, 'not a member of this space');
    }
    const mutedChatIds = readPreferences(core, account.id).mutedConversationIds;
    return readFeed(
      core,
      { userId: account.id, deviceId, mutedChatIds },
      {
        spaceId,
        before: integer(query, 'beforeSequence', { defaultValue: Number.MAX_SAFE_INTEGER }),
        limit: integer(query, 'limit', { min: 1, max: 100, defaultValue: 10 }),
      },
    );
  });

  api.post('/feed/my', ({ core, account }) => ({
    conversationId: getOrCreateChat(core, 'feed', LEGACY_SPACE_ID, account.id).id,
  }));

  api.get('/feed/preferences', ({ core, account, deviceId }) => {
    const { hiddenKinds, mutedConversationIds } = readPreferences(core, account.id);
    const muted = findSources(core, { userId: account.id, deviceId }, mutedConversationIds);
    return { hiddenKinds, mutedConversationIds: muted.map(({ id }) => id) };
  });

  api.put('/feed/preferences', ({ core, account, deviceId, body }) => {
    const filterListed = (ids: string[]) =>
      findSources(core, { userId: account.id, deviceId }, ids).map(({ id }) => id);
    const stored = readPreferences(core, account.id);
    const hiddenKinds = body.hiddenKinds === undefined ? stored.hiddenKinds : texts(body, 'hiddenKinds', 20);
    const previouslyMutedIds = filterListed(stored.mutedConversationIds);
    const mutedConversationIds =
      body.mutedConversationIds === undefined
        ? previouslyMutedIds
        : filterListed(texts(body, 'mutedConversationIds', MAX_MUTED_CHATS));
    // Chats that this device does not list, such as those of hidden spaces, stay muted.
    const unlisted = stored.mutedConversationIds.filter((id) => !previouslyMutedIds.includes(id));
    core.db.run(
      'INSERT OR REPLACE INTO feed_preferences (userId, hiddenKinds, mutedConversationIds) VALUES (?, ?, ?)',
      account.id,
      JSON.stringify(hiddenKinds),
      JSON.stringify([...new Set([...unlisted, ...mutedConversationIds])]),
    );
    return { hiddenKinds, mutedConversationIds };
  });

  api.get('/feed/muted', ({ core, account, deviceId }) => {
    const { mutedConversationIds } = readPreferences(core, account.id);
    const muted = findSources(core, { userId: account.id, deviceId }, mutedConversationIds);
    return describeSources(core, account.id, muted);
  });

  api.put('/conversations/:id/messages/:messageId/feed', ({ core, account, params }) => {
    setFeedTime(core, params, account.id, core.clock.iso());
  });

  api.delete('/conversations/:id/messages/:messageId/feed', ({ core, account, params }) => {
    setFeedTime(core, params, account.id, null);
  });
});

function readPreferences(core: Core, userId: string): FeedPreferences {
  const row = core.db.one<Record<keyof FeedPreferences, string>>(
    'SELECT hiddenKinds, mutedConversationIds FROM feed_preferences WHERE userId = ?',
    userId,
  );
  if (!row) return { hiddenKinds: [], mutedConversationIds: [] };
  return {
    hiddenKinds: JSON.parse(row.hiddenKinds),
    mutedConversationIds: JSON.parse(row.mutedConversationIds),
  };
}

/** Adds a group's message to the feeds of everyone who can read it, or removes it. */
function setFeedTime(
  core: Core,
  params: { id: string; messageId: string },
  userId: string,
  feedAt: string | null,
) {
  const { chatAccess, message } = requireMessageAccess(core, params, userId, { excludeDeleted: true });
  assertCanInteract(core, chatAccess);
  if (chatAccess.chat.kind !== 'group' || message.contentKind !== 'STANDARD')
    throw fail(403, 'only regular group messages can be shown in the feed');
  if (message.senderId !== userId) assertOwnerOrAdmin(chatAccess);
  const isInFeed = message.feedAt !== null;
  const shouldBeInFeed = feedAt !== null;
  if (isInFeed === shouldBeInFeed) return;
  core.db.transaction(() => {
    core.db.run('UPDATE messages SET feedAt = ? WHERE id = ?', feedAt, message.id);
    markChanged(core, chatAccess.chat.id, message.id);
  });
  notifyViewers(core, chatAccess.chat, message, 'message.feed_changed', { messageId: message.id, feedAt });
}
