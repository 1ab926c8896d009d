import type { FeedItem } from '@/model/types/feed';
import { compareSequences } from '@/store/message-store/chain';

type Entry = Pick<FeedItem, 'sequence'>;

/** What the reader of one feed knows. */
export interface Reading {
  /** The newest entry that has stood on top; null before the first one. */
  newest: string | null;
  /** Entries that came above while he was further down. */
  missed: number;
}

export const beginReading = (): Reading => ({ newest: null, missed: 0 });

export const isNewTo = ({ newest }: Reading, { sequence }: Entry): boolean =>
  newest !== null && compareSequences(sequence, newest) > 0;

/** The same object when nothing new has come. */
export function afterArrivals(reading: Reading, items: readonly Entry[], isAtTop: boolean): Reading {
  const first = items[0];
  if (!first || (reading.newest !== null && !isNewTo(reading, first))) return reading;
  const arrived = items.filter((item) => isNewTo(reading, item)).length;
  return { ...reading, newest: first.sequence, missed: isAtTop ? reading.missed : reading.missed + arrived };
}
