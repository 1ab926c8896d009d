import { perWorld } from '@/core/account-store';
import type { UserSummary } from '@/model/types/people';

/**
 * Counts changes that were made here. A server answer that was asked for before one of them is older than what the
 * device shows, and is dropped.
 */
const counts = { archived: 0, unread: 0, renamed: 0 };

export const countMutations = (): Readonly<typeof counts> => ({ ...counts });

/** People whose new names and pictures the server has told one by one, and which change that was. */
const worldRenamed = perWorld(() => new Map<string, { person: UserSummary; count: number }>());

export function noteRenamed(person: UserSummary) {
  counts.renamed += 1;
  worldRenamed().set(person.id, { person, count: counts.renamed });
}

export const renamedSince = (before: Readonly<typeof counts>): UserSummary[] =>
  [...worldRenamed().values()].flatMap(({ person, count }) => (count > before.renamed ? person : []));

/** To be called before an archived flag changes. */
export function noteArchivedMutation() {
  counts.archived += 1;
}

export function noteUnreadMutation() {
  counts.unread += 1;
}
