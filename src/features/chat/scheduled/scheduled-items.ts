import type { ScheduledMessage } from '@/store/scheduled-rows';
import { formatScheduleSeparator } from './schedule-texts';

export type ScheduledListItem =
  { kind: 'separator'; key: string; label: string } | { kind: 'row'; key: string; row: ScheduledMessage };

/** Groups messages by the day on which they are posted. `rows` must be in that order. */
export function buildItems(rows: readonly ScheduledMessage[]): ScheduledListItem[] {
  let previousLabel: string | undefined;
  return rows.flatMap((row) => {
    const label = row.scheduledAt ? formatScheduleSeparator(row.scheduledAt) : 'Когда появится в сети';
    const item: ScheduledListItem = { kind: 'row', key: row.id, row };
    if (label === previousLabel) return [item];
    previousLabel = label;
    return [{ kind: 'separator', key: row.scheduledAt ? `sep-${label}` : 'sep-online', label }, item];
  });
}
