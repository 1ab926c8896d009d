import { expect, test } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { joinTail } from './window';

const rows = (...sequences: (number | null)[]) =>
  sequences.map((sequence) => ({ sequence: sequence === null ? null : String(sequence) }) as MessageRow);
const numbers = (joined: MessageRow[] | null) => joined?.map(({ sequence }) => sequence && Number(sequence));

test.each([
  ['go on above the shown ones', rows(10, 9, 8), rows(100, 10, 9), [100, 10, 9, 8]],
  ['take the place of unsent ones', rows(null, 9, 8), rows(null, 10, 9), [null, 10, 9, 8]],
  ['stand alone in an empty chat', [], rows(10, 9), [10, 9]],
  ['are no list with the shown ones behind a hole', rows(9, 8), rows(100, 10), undefined],
])('the newest messages %s', (_, shown, tail, joined) => {
  expect(numbers(joinTail(shown, tail))).toEqual(joined);
});
