import type { ComponentType } from 'react';
import type { MessageRow } from '@/model/types/timeline';

/** How the timeline draws a kind of message. */
export interface ContentView {
  Body: ComponentType<ContentProps>;
  /** Of the body, before it is drawn. `width` is the room for text in the widest bubble. */
  height(row: MessageRow, width: number): number;
  /** It needs no bubble: what it answers stands beside it, the time on a dark pill. */
  isBare?(row: MessageRow): boolean;
  /** What it changes about its bubble. */
  shape?(row: MessageRow): BubbleShape;
  /** The body is the whole row, which has neither sides nor a time of its own. */
  isWholeRow?: true;
}

export interface BubbleShape {
  /** Pictures give their messages one width, whatever the text needs. */
  isMediaWide?: boolean;
  /** As wide as bubbles get. */
  isWide?: boolean;
  /** It may grow to the whole width of the timeline. */
  isUnlimited?: boolean;
  /** The sender's name lies over it. */
  isUnderSender?: boolean;
  /** Time and ticks lie over it, and the body draws them. */
  isUnderTime?: boolean;
}

export interface ContentProps {
  row: MessageRow;
  /** On the right, in the colours of the user's own messages. */
  ownSide: boolean;
  /** The sender's picture stands beside the bubble. */
  hasAvatar?: boolean;
}
