import { expect, test } from 'vitest';
import { filePlace } from './use-attachment-file';

test.each([
  ['is not looked up yet', undefined, undefined, undefined, 'unknown'],
  ['was never fetched', null, undefined, undefined, 'absent'],
  ['is being fetched', null, undefined, 'in_progress', 'coming'],
  ['has just come and is looked up', null, 'in_progress', 'completed', 'coming'],
  ['has left the device since it came', null, 'completed', 'completed', 'absent'],
  ['was broken off with the app', null, undefined, 'paused', 'failed'],
  ['was cancelled', null, 'in_progress', 'cancelled', 'cancelled'],
  ['is here, whatever its transfer says', 'file:a', 'failed', 'failed', 'here'],
] as const)('a file that %s', (_, uri, lookedUpWith, status, place) => {
  expect(filePlace({ uri, status: lookedUpWith }, status)).toBe(place);
});
