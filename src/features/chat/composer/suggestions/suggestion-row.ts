import type { ReactNode } from 'react';

/** The panel draws a row only when it comes into view. */
export interface SuggestionRow {
  key: string;
  draw(): ReactNode;
  /** Without it the row only tells something. */
  onChoose?(): void;
  /** Enter takes the first of these, also when no arrow has marked it. What is typed in full is sent as it is. */
  completes?: boolean;
}
