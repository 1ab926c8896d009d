import type { TimelineEntry } from './entries';

/** Whether something new has come at the end. Older messages come in above. */
export function hasGrownBelow(before: TimelineEntry[], now: TimelineEntry[]): boolean {
  const older = now.findIndex(({ key }) => key === before[0]?.key);
  return now.length - Math.max(0, older) > before.length;
}
