import { useEffect, useState } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import { COLLAPSE_MS } from './collapsible-row';
import {
  findRowAnimations,
  NO_ROW_ANIMATIONS,
  type RowAnimations,
  withCollapsingRows,
} from './row-animations';

/** A row starts to collapse or expand only once its height has been measured. */
const MEASURING_MS = 40;

/** Returns the rows to render, including those that are collapsing, and which of them are animated. */
export function useRowAnimations(rows: MessageRow[], stored: MessageRow[]): [MessageRow[], RowAnimations] {
  const [displayed, setDisplayed] = useState({ rows, animations: NO_ROW_ANIMATIONS });
  if (displayed.rows !== rows) {
    const changes = findRowAnimations(displayed.rows, rows, stored);
    setDisplayed({ rows, animations: changes === NO_ROW_ANIMATIONS ? displayed.animations : changes });
  }
  const { animations } = displayed;
  useEffect(() => {
    if (animations === NO_ROW_ANIMATIONS) return;
    const timer = setTimeout(
      () => setDisplayed((current) => ({ ...current, animations: NO_ROW_ANIMATIONS })),
      COLLAPSE_MS + MEASURING_MS,
    );
    return () => clearTimeout(timer);
  }, [animations]);
  return [withCollapsingRows(rows, stored, animations), animations];
}
