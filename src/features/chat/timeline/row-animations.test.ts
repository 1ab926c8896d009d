import { expect, test } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { findRowAnimations, NO_ROW_ANIMATIONS, withCollapsingRows } from './row-animations';

const row = (key: string, isDeleted = false) => ({ key, isDeleted }) as MessageRow;
const rows = (...keys: string[]) => keys.map((key) => row(key));

test('a deleted message collapses in place, as it was last displayed', () => {
  const before = rows('c', 'b', 'a');
  const after = [before[0]!, before[2]!];
  const stored = [before[0]!, row('b', true), before[2]!, row('long gone', true)];
  const animations = findRowAnimations(before, after, stored);
  expect(withCollapsingRows(after, stored, animations)).toEqual(before);
});

test('a message that is confirmed while newer ones are pending does not move', () => {
  const own = (clientMessageId: string, key: string) => ({ ...row(key), isOwn: true, clientMessageId });
  const before = [own('2', 'pending:2'), own('1', 'pending:1'), row('a')];
  const after = [before[0]!, own('1', 'm1'), before[2]!];
  expect(findRowAnimations(before, after, after)).toBe(NO_ROW_ANIMATIONS);
});

test.each([
  ['between others', ['c', 'new', 'b', 'a'], ['new']],
  ['at the end', ['new', 'c', 'b', 'a'], []],
  ['older history', ['c', 'b', 'a', 'new'], []],
  ['another window', ['x', 'c', 'new', 'y'], []],
])('only new messages between others expand: %s', (_, keys, expected) => {
  const after = rows(...keys);
  expect([...findRowAnimations(rows('c', 'b', 'a'), after, after).expanding]).toEqual(expected);
});
