import { beforeEach, expect, test } from 'vitest';
import type { LocalCallRecord } from '@/model/types/calls';
import {
  clearLocalCalls,
  countMissedCallsSince,
  listLocalCalls,
  removeLocalCall,
  upsertLocalCalls,
} from './calls';
import { signInNewUser } from './test-fixtures';

beforeEach(() => {
  signInNewUser();
});

const at = (minute: number) => `2026-03-01T10:0${minute}:00.000Z`;
const call = (callId: string, fields: Partial<LocalCallRecord> = {}): LocalCallRecord => ({
  callId,
  conversationId: 'chat',
  peerUserId: 'boris',
  peerDisplayName: 'Борис',
  peerUsername: null,
  peerAvatarUrl: null,
  isOutgoing: false,
  media: 'AUDIO',
  outcome: 'MISSED',
  durationSeconds: null,
  createdAt: at(1),
  ...fields,
});

test('the log is listed newest first, and a later record of a call replaces it completely', async () => {
  await upsertLocalCalls([]);
  await upsertLocalCalls([
    call('a'),
    call('b', { createdAt: at(3), isOutgoing: true }),
    call('c', { createdAt: at(2) }),
  ]);
  const later = call('a', {
    createdAt: at(4),
    peerUsername: 'boris',
    outcome: 'COMPLETED',
    durationSeconds: 65,
  });
  await upsertLocalCalls([later]);
  const calls = await listLocalCalls();
  expect(calls.map(({ callId }) => callId)).toEqual(['a', 'b', 'c']);
  expect(calls[0]).toEqual(later);
  expect(calls[1]?.isOutgoing).toBe(true);
  expect(await listLocalCalls({ before: at(3) })).toMatchObject([{ callId: 'c' }]);
  expect(await listLocalCalls({ limit: 2 })).toHaveLength(2);

  await removeLocalCall('a');
  expect(await listLocalCalls()).toHaveLength(2);
  await clearLocalCalls();
  expect(await listLocalCalls()).toEqual([]);
});

test('missed calls are unanswered incoming ones since the log was last viewed', async () => {
  const outcomes = ['MISSED', 'DECLINED', 'CANCELLED', 'BUSY', 'UNREACHABLE', 'FAILED', 'COMPLETED', null];
  await upsertLocalCalls([
    ...outcomes.map((outcome) => call(`in ${outcome}`, { outcome, createdAt: at(2) })),
    ...outcomes.map((outcome) => call(`out ${outcome}`, { outcome, createdAt: at(2), isOutgoing: true })),
    call('seen'),
  ]);
  expect(await countMissedCallsSince(at(1))).toBe(3); // missed, declined and cancelled
  expect(await countMissedCallsSince(at(2))).toBe(0);
  expect(await countMissedCallsSince()).toBe(4);
});
