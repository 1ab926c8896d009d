import { expect, test } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { shownRows } from './visible-rows';

test('filtering out deleted messages returns the same list each time, so that the timeline settles', () => {
  const [newest, deleted] = [{ key: 'b' }, { key: 'a', isDeleted: true }] as MessageRow[];
  const rows = [newest!, deleted!];
  const shown = shownRows(rows, null);
  expect(shown).toEqual([newest]);
  expect(shownRows(rows, null)).toBe(shown);
});
