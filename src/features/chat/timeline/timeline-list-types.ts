import type { ReactNode, Ref } from 'react';
import type { TimelineEntry } from './entries';
import type { ReaderMove } from './reader-moves';

/** As near to its end as this, the timeline stands at its end and follows it. */
export const AT_END_PX = 120;

/** What is in view, measured after every scroll and every change of a height. */
export interface ViewReport {
  /** Without what the composer covers. */
  height: number;
  /** From the lower edge of the view to the end of the newest entry. */
  toEnd: number;
  /** From the upper edge of the view to the top of the oldest entry. */
  toStart: number;
  /** Oldest first; edges count from the top of the view. */
  visible: VisibleEntry[];
  /** The reader has moved the list there himself. */
  isByHand: boolean;
  /** What it tells is not on the screen yet: messages have just come, or heights are not known. The next report follows at once. */
  isSettling?: boolean;
  /** The same while the newest messages slide to where it tells that they are. */
  isSliding?: boolean;
}

export interface VisibleEntry {
  entry: TimelineEntry;
  top: number;
  bottom: number;
}

/**
 * Where an entry is put: its top at a distance from the top of the view, or itself in the middle. In the middle it
 * stands with its top in view when it is taller than the view, and stays where it is when all of it can be seen.
 */
export type EntryPlace = { key: string; top: number } | { key: string; middle: true };

export interface TimelineListHandle {
  /** Animated only where the way is short. `yields`: not from under the reader's hand. */
  scrollToEnd(options?: { animated?: boolean; yields?: boolean }): void;
  place(place: EntryPlace): void;
  /** When it was last put at a place; at first, when it was drawn. */
  placedAt(): number;
  /** Nothing lies above it, but for what covers the top of the list. */
  isInSight(entry: VisibleEntry): boolean;
}

/**
 * The list that carries the timeline. Rows that come, go or grow never move what the reader sees; at
 * the end the list stays at the end. Each platform has the list that does this best.
 */
export interface TimelineListProps {
  /** Oldest first. */
  entries: TimelineEntry[];
  renderEntry(entry: TimelineEntry): ReactNode;
  /** Where the list stands at first; the end when null. */
  start: EntryPlace | null;
  /** False in a window of the history that newer messages are still missing from. */
  followsEnd: boolean;
  /** The messages of others stand under their names. */
  hasSenders: boolean;
  /** What the player and the bar with a bot's threads cover of the list. */
  coveredTop: number;
  /** What the composer covers of the list; the newest message stands above it. */
  endRoom: number;
  /** Below the newest message. New ones come in above it. */
  footer: ReactNode;
  onReport(report: ViewReport): void;
  onReaderMove(move: ReaderMove): void;
  ref?: Ref<TimelineListHandle>;
}
