import { useEffect, useState } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import { FOLD_MS } from './folding-row';
import { findMotions, NO_MOTIONS, type RowMotions, withFolding } from './row-motions';

/** Returns the rows to render, including those that are collapsing. */
export function useRowMotions(rows: MessageRow[], stored: MessageRow[]): [MessageRow[], RowMotions] {
  const [shown, setShown] = useState({ rows, motions: NO_MOTIONS });
  if (shown.rows !== rows) {
    const found = findMotions(shown.rows, rows, stored);
    setShown({ rows, motions: found === NO_MOTIONS ? shown.motions : found });
  }
  const { motions } = shown;
  useEffect(() => {
    if (motions === NO_MOTIONS) return;
    const end = setTimeout(() => setShown((current) => ({ ...current, motions: NO_MOTIONS })), FOLD_MS + 40);
    return () => clearTimeout(end);
  }, [motions]);
  return [withFolding(rows, stored, motions), motions];
}
