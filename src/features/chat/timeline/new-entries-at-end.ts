import type { TimelineEntry } from './entries';

/** Returns whether entries were added at the end, not only older ones at the start. */
export function hasNewEntriesAtEnd(previous: TimelineEntry[], current: TimelineEntry[]): boolean {
  const addedAtStart = current.findIndex(({ key }) => key === previous[0]?.key);
  return current.length - Math.max(0, addedAtStart) > previous.length;
}
