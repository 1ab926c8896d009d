import { expect, test } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { filterVisibleRows } from './visible-rows';

test('filtering out deleted messages returns the same list each time, so that the timeline settles', () => {
  const [newest, deleted] = [{ key: 'b' }, { key: 'a', isDeleted: true }] as MessageRow[];
  const rows = [newest!, deleted!];
  const shown = filterVisibleRows(rows, null);
  expect(shown).toEqual([newest]);
  expect(filterVisibleRows(rows, null)).toBe(shown);
});
