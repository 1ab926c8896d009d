import type { TimelineEntry } from './entries';

/** Whether entries were added at the end. Older messages are added above. */
export function hasNewEntriesAtEnd(before: TimelineEntry[], now: TimelineEntry[]): boolean {
  const older = now.findIndex(({ key }) => key === before[0]?.key);
  return now.length - Math.max(0, older) > before.length;
}
