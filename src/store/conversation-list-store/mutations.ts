import { perAccountAndMode } from '@/core/account-store';
import type { UserSummary } from '@/model/types/people';

/**
 * Counts changes made on this device. A server response requested before one of them is older than what the
 * device shows, and is dropped.
 */
const counts = { archived: 0, unread: 0, renamed: 0 };

export const countMutations = (): Readonly<typeof counts> => ({ ...counts });

/** Users whose new names and avatars the server has reported individually, with the number of that change. */
const getRenamedUsers = perAccountAndMode(() => new Map<string, { person: UserSummary; count: number }>());

export function recordRenamed(person: UserSummary) {
  counts.renamed += 1;
  getRenamedUsers().set(person.id, { person, count: counts.renamed });
}

export const renamedSince = (earlierCounts: Readonly<typeof counts>): UserSummary[] =>
  [...getRenamedUsers().values()]
    .filter(({ count }) => count > earlierCounts.renamed)
    .map(({ person }) => person);

/** Call this before an archived flag changes. */
export function noteArchivedMutation() {
  counts.archived += 1;
}

export function noteUnreadMutation() {
  counts.unread += 1;
}
