import type { ReactNode } from 'react';

/** Rendered by the panel only when it comes into view. */
export interface SuggestionRow {
  key: string;
  render(): ReactNode;
  /** Without it, the row is only informative. */
  onChoose?(): void;
  /** Enter chooses the first default row even if no arrow key was used. Without one, it sends the text. */
  isDefault?: boolean;
}
