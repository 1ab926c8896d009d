import type { ComponentType } from 'react';
import type { MessageRow } from '@/model/types/timeline';

/** How the timeline renders a kind of message. */
export interface MessageRenderer {
  Body: ComponentType<ContentProps>;
  /** Estimates the height of the body before it renders. `width` is the text width of the widest bubble. */
  height(row: MessageRow, width: number): number;
  /** Rendered without a bubble, with the quoted message beside it and the time on a dark pill. */
  isBare?(row: MessageRow): boolean;
  shape?(row: MessageRow): BubbleShape;
  /** The body fills the whole row: it is on neither side, and has no time. */
  isWholeRow?: true;
}

export interface BubbleShape {
  /** Messages with images share one width, whatever their text needs. */
  isMediaWide?: boolean;
  /** Always as wide as bubbles get. */
  isWide?: boolean;
  /** Can grow to the full width of the timeline. */
  isUnlimited?: boolean;
  /** The sender's name overlays it. */
  hasSenderOverlay?: boolean;
  /** The time and ticks overlay it, and are rendered by the body. */
  hasTimeOverlay?: boolean;
}

export interface ContentProps {
  row: MessageRow;
  /** On the right, in the colours of the user's own messages. */
  ownSide: boolean;
  /** The sender's avatar is displayed beside the bubble. */
  hasAvatar?: boolean;
}
