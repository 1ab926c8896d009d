import { createAccountGuard } from '@/core/current-account';
import { getLocalInboxState } from '@/messaging/inbox-state';
import { countSavedPrefs } from '@/messaging/pending-operations';
import type { UserSummary } from '@/model/types/people';
import {
  INBOX_COLUMNS,
  listLocalConversationIds,
  OWN_COLUMNS,
  type ServerColumn,
} from '@/storage/conversations';
import { countMutations, renamedSince } from './mutations';

export interface LocalChanges {
  /** Columns that the lists must not overwrite. */
  columns: ServerColumn[];
  renamed: UserSummary[];
  /** The user or a delta has moved chats between the lists, or may have. */
  places: boolean;
  hasGone(conversationId: string): boolean;
  hasCome(conversationId: string): boolean;
}

/**
 * Call this before requesting lists. The returned function reports, at any later time, where the lists are
 * outdated: what the device has learned since then, and no delta will repeat. It throws if the account or the
 * world has changed. `tellsCounts`: uses the unread counts of the lists even after local changes, as nothing
 * else has the earlier ones, and a delta repeats those that change in the meantime.
 */
export async function trackLocalChanges(tellsCounts = false): Promise<() => Promise<LocalChanges>> {
  const guard = createAccountGuard();
  const look = async () => ({
    ids: await listLocalConversationIds(),
    revision: (await getLocalInboxState()).revision,
    prefs: countSavedPrefs(),
    ...countMutations(),
  });
  const before = await look();
  return async () => {
    const now = await look();
    guard();
    const hasDelta = now.revision !== before.revision;
    const hasPrefs = now.prefs !== before.prefs;
    return {
      columns: [
        ...(hasDelta ? INBOX_COLUMNS : hasPrefs ? OWN_COLUMNS : []),
        ...(hasDelta || (now.unread !== before.unread && !tellsCounts) ? ['unreadCount' as const] : []),
        ...(now.archived === before.archived ? [] : ['archived' as const]),
      ],
      renamed: renamedSince(before),
      places: hasDelta || hasPrefs || now.archived !== before.archived,
      hasGone: (id) => before.ids.has(id) && !now.ids.has(id),
      hasCome: (id) => !before.ids.has(id) && now.ids.has(id),
    };
  };
}
