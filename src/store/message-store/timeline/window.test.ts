import { expect, test } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { mergeTail } from './window';

const rows = (...sequences: (number | null)[]) =>
  sequences.map((sequence) => ({ sequence: sequence === null ? null : String(sequence) }) as MessageRow);
const numbers = (merged: MessageRow[] | null) => merged?.map(({ sequence }) => sequence && Number(sequence));

test.each([
  ['are joined with the displayed ones', rows(10, 9, 8), rows(100, 10, 9), [100, 10, 9, 8]],
  ['replace unsent ones', rows(null, 9, 8), rows(null, 10, 9), [null, 10, 9, 8]],
  ['are displayed alone in an empty chat', [], rows(10, 9), [10, 9]],
  ['are not joined to the displayed ones across a gap', rows(9, 8), rows(100, 10), undefined],
])('the newest messages %s', (_, displayedRows, tail, merged) => {
  expect(numbers(mergeTail(displayedRows, tail))).toEqual(merged);
});
