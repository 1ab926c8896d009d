import { expect, test } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { shownRows } from './visible-rows';

test('without its deleted messages a chat stays one list, so that its timeline comes to rest', () => {
  const [newest, deleted] = [{ key: 'b' }, { key: 'a', isDeleted: true }] as MessageRow[];
  const rows = [newest!, deleted!];
  const shown = shownRows(rows, null);
  expect(shown).toEqual([newest]);
  expect(shownRows(rows, null)).toBe(shown);
});
