/**
 * Counts changes that were made here. A server answer that was asked for before one of them is older than what the
 * device shows, and is dropped.
 */
const counts = { archived: 0, unread: 0 };

export const countMutations = (): Readonly<typeof counts> => ({ ...counts });

/** To be called before an archived flag changes. */
export function noteArchivedMutation() {
  counts.archived += 1;
}

export function noteUnreadMutation() {
  counts.unread += 1;
}
