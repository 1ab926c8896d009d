import { afterEach, expect, test, vi } from 'vitest';
import type { LocalCallRecord } from '@/model/types/calls';
import type { Contact } from '@/model/types/people';
import { findPeople, getRecentContacts } from '../new-call/find-people';
import { findCalls, formatLogTime, groupConsecutive } from './call-log';

afterEach(() => {
  vi.useRealTimers();
});

const call = (callId: string, fields: Partial<LocalCallRecord> = {}) =>
  ({
    callId,
    peerUserId: 'boris',
    peerDisplayName: 'Борис Громов',
    peerUsername: 'boris_k',
    isOutgoing: false,
    media: 'AUDIO',
    outcome: 'MISSED',
    createdAt: '2026-03-02T10:00:00.000Z',
    ...fields,
  }) as LocalCallRecord;

test('consecutive similar calls on the same day share one row', () => {
  const group = (calls: LocalCallRecord[]) =>
    groupConsecutive(calls).map(({ call: { callId }, repeatCount }) => [callId, repeatCount]);
  expect(group([call('a'), call('b'), call('c')])).toEqual([['a', 3]]);
  for (const other of [
    { isOutgoing: true },
    { media: 'VIDEO' },
    { outcome: 'DECLINED' },
    { peerUserId: 'eva' },
    { createdAt: '2026-03-01T23:59:59.000Z' },
  ] as const) {
    const rows = group([call('a'), call('b', other), call('c')]);
    expect(rows, JSON.stringify(other)).toEqual([
      ['a', 1],
      ['b', 1],
      ['c', 1],
    ]);
  }
});

test("search finds calls by any of the person's names and keeps their order", () => {
  const calls = [
    call('a'),
    call('b', { peerUserId: 'eva', peerDisplayName: 'Ева', peerUsername: null }),
    call('c'),
  ];
  const contactsById = { eva: { displayAlias: 'Грома' } as Contact };
  const findCallIds = (text: string) => findCalls(calls, text, contactsById).map(({ callId }) => callId);
  expect(findCallIds(' ')).toEqual(['a', 'b', 'c']);
  expect(findCallIds(' ГРОМ')).toEqual(['a', 'b', 'c']);
  expect(findCallIds('@boris')).toEqual(['a', 'c']);
  expect(findCallIds('анна')).toEqual([]);
});

test('a call on another day shows its date', () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 2, 12) });
  expect(formatLogTime(new Date(2026, 2, 2, 9, 5).toISOString())).toBe('09:05');
  expect(formatLogTime(new Date(2025, 11, 5, 14, 3).toISOString())).toBe('5 дек., 14:03');
});

const person = (id: string, fields: Partial<Contact> = {}) => ({ id, displayName: id, ...fields }) as Contact;

test('the best match comes first, and recent contacts are sorted by their latest message', () => {
  const contacts = [
    person('a', { username: 'gromov' }),
    person('b', { displayName: 'Gromova' }),
    person('c'),
  ];
  expect(findPeople(contacts, '@Grom ').map(({ id }) => id)).toEqual(['b', 'a']);

  const people = ['a', 'b', 'c', 'd', 'e', 'f', 'g'].map((id) => person(id));
  const chat = (participantId: string | null, lastMessageAt: string, type = 'direct') =>
    ({ type, participantId, lastMessageAt, updatedAt: '1' }) as never;
  const chats = [
    chat('a', '1'),
    chat('a', '9'),
    chat('a', '2'),
    ...['c', 'd', 'e', 'f', 'g'].map((id, index) => chat(id, String(3 + index))),
    chat('b', '99', 'group'),
    chat('not a contact', '99'),
    chat(null, '99'),
  ];
  expect(getRecentContacts(people, chats).map(({ id }) => id)).toEqual(['a', 'g', 'f', 'e', 'd']);
});
