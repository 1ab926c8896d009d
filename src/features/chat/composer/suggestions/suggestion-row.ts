import type { ReactNode } from 'react';

/** The panel draws a row only when it comes into view. */
export interface SuggestionRow {
  key: string;
  draw(): ReactNode;
  /** Without it the row only tells something. */
  onChoose?(): void;
}
