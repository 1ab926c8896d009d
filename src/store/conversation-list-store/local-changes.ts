import { createAccountGuard } from '@/core/current-account';
import { getLocalInboxState } from '@/messaging/inbox-state';
import { countSavedPrefs } from '@/messaging/pending-operations';
import type { UserSummary } from '@/model/types/people';
import {
  INBOX_COLUMNS,
  listLocalConversationIds,
  PREFS_COLUMNS,
  type ServerColumn,
} from '@/storage/conversations';
import { countMutations, renamedSince } from './mutations';

export interface LocalChanges {
  /** Columns that the lists must not overwrite. */
  columns: ServerColumn[];
  renamed: UserSummary[];
  /** The user or a delta has moved chats between the lists, or may have. */
  hasMovedChats: boolean;
  wasRemoved(conversationId: string): boolean;
  wasAdded(conversationId: string): boolean;
}

/**
 * Call this before requesting lists. The returned function reports, at any later time, where the lists are
 * outdated: what the device has learned since then, and no delta will repeat. It throws if the account or
 * decoy mode has changed.
 *
 * With `usesListCounts`, the unread counts of the lists are used even if a count has changed on this device.
 * This is for an inbox page that never loads: only the lists have its counts, and a later delta corrects the
 * changed ones.
 */
export async function trackLocalChanges({
  usesListCounts = false,
} = {}): Promise<() => Promise<LocalChanges>> {
  const checkAccount = createAccountGuard();
  const takeSnapshot = async () => ({
    ids: await listLocalConversationIds(),
    revision: (await getLocalInboxState()).revision,
    prefs: countSavedPrefs(),
    ...countMutations(),
  });
  const initial = await takeSnapshot();
  return async () => {
    const current = await takeSnapshot();
    checkAccount();
    const hasDelta = current.revision !== initial.revision;
    const hasPrefs = current.prefs !== initial.prefs;
    const hasArchiveChanged = current.archived !== initial.archived;
    const columns: ServerColumn[] = [];
    if (hasDelta) columns.push(...INBOX_COLUMNS);
    else if (hasPrefs) columns.push(...PREFS_COLUMNS);
    if (hasDelta || (current.unread !== initial.unread && !usesListCounts)) columns.push('unreadCount');
    if (hasArchiveChanged) columns.push('archived');
    return {
      columns,
      renamed: renamedSince(initial),
      hasMovedChats: hasDelta || hasPrefs || hasArchiveChanged,
      wasRemoved: (id) => initial.ids.has(id) && !current.ids.has(id),
      wasAdded: (id) => !initial.ids.has(id) && current.ids.has(id),
    };
  };
}
