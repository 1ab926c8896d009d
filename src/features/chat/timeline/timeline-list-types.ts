import type { ReactNode, Ref } from 'react';
import type { TimelineEntry } from './entries';
import type { ScrollPhase } from './scroll-activity';

/** Within this distance of its end, the timeline counts as being at its end, and follows it. */
export const AT_END_PX = 120;

/** What is in view, measured after every scroll and every change of a height. */
export interface ViewportReport {
  /** Without the part that the composer covers. */
  height: number;
  /** From the bottom edge of the view to the end of the newest entry. */
  toEnd: number;
  /** From the top edge of the view to the top of the oldest entry. */
  toStart: number;
  /** Oldest first, with edges relative to the top of the view. */
  visible: VisibleEntry[];
  /** The user has scrolled the list there. */
  isUserScroll: boolean;
  /** Not on screen yet: messages are new, or heights unknown. The next report follows immediately. */
  isSettling?: boolean;
  /** The newest messages are still sliding to their reported position. The next report follows shortly. */
  isSliding?: boolean;
}

export interface VisibleEntry {
  entry: TimelineEntry;
  top: number;
  bottom: number;
}

/**
 * Where to put an entry: with its top at a distance from the top of the view, or centred. If centred, an
 * entry taller than the view has its top in view, and one that is fully visible stays in place.
 */
export type EntryPosition = { key: string; top: number } | { key: string; centred: true };

export interface TimelineListHandle {
  /** Animated only over short distances. With `yieldsToUser`, does nothing while the user is scrolling. */
  scrollToEnd(options?: { animated?: boolean; yieldsToUser?: boolean }): void;
  scrollToEntry(position: EntryPosition): void;
  /** When the list was last put at a position, or else when it was first rendered. */
  getPositionedAt(): number;
  /** Returns whether the user can see the entry. Bars at the top of the list do not count as covering it. */
  isInSight(entry: VisibleEntry): boolean;
}

/**
 * The list of the timeline. Rows that are added, removed or resized never move what the user sees; at its
 * end, the list stays at the end. Each platform uses the list that does this best.
 */
export interface TimelineListProps {
  /** Oldest first. */
  entries: TimelineEntry[];
  renderEntry(entry: TimelineEntry): ReactNode;
  /** Initial position of the list; null for its end. */
  start: EntryPosition | null;
  /** False while the messages after the loaded history are missing. */
  followsEnd: boolean;
  /** Messages from others show the sender's name. */
  hasSenders: boolean;
  /** How much of the list the player and the bar with a bot's threads cover. */
  coveredTop: number;
  /** How much of the list the composer covers; the newest message is above it. */
  coveredBottom: number;
  /** The part of it that the emoji panel covers. */
  panelHeight: number;
  /** Displayed below the newest message. New ones are added above it. */
  footer: ReactNode;
  onReport(report: ViewportReport): void;
  onScrollPhase(phase: ScrollPhase): void;
  ref?: Ref<TimelineListHandle>;
}
