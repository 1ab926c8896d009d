import type { UserSummary } from '@/model/types/people';

/** People whose new names and pictures the server has told one by one, the last one at the end. */
const renamed: UserSummary[] = [];

/**
 * Counts changes that were made here. A server answer that was asked for before one of them is older than what the
 * device shows, and is dropped.
 */
const counts = { archived: 0, unread: 0 };

export const countMutations = () => ({ ...counts, renamed: renamed.length });

export const renamedSince = ({ renamed: count }: ReturnType<typeof countMutations>) => renamed.slice(count);

export function noteRenamed(person: UserSummary) {
  renamed.push(person);
}

/** To be called before an archived flag changes. */
export function noteArchivedMutation() {
  counts.archived += 1;
}

export function noteUnreadMutation() {
  counts.unread += 1;
}
