import { useEffect, useState } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import { COLLAPSE_MS } from './collapsible-row';
import {
  findRowAnimations,
  NO_ROW_ANIMATIONS,
  type RowAnimations,
  withCollapsingRows,
} from './row-animations';

/** Returns the rows to render, including those that are collapsing. */
export function useRowAnimations(rows: MessageRow[], stored: MessageRow[]): [MessageRow[], RowAnimations] {
  const [shown, setShown] = useState({ rows, motions: NO_ROW_ANIMATIONS });
  if (shown.rows !== rows) {
    const found = findRowAnimations(shown.rows, rows, stored);
    setShown({ rows, motions: found === NO_ROW_ANIMATIONS ? shown.motions : found });
  }
  const { motions } = shown;
  useEffect(() => {
    if (motions === NO_ROW_ANIMATIONS) return;
    const end = setTimeout(
      () => setShown((current) => ({ ...current, motions: NO_ROW_ANIMATIONS })),
      COLLAPSE_MS + 40,
    );
    return () => clearTimeout(end);
  }, [motions]);
  return [withCollapsingRows(rows, stored, motions), motions];
}
