import { expect, test } from 'vitest';
import type { Contact, UserSummary } from '@/model/types/people';
import { findMemberCandidates } from './member-candidates';

const person = (id: string, overrides: Partial<Contact> = {}): UserSummary & Contact => ({
  id,
  displayName: id,
  username: null,
  email: '',
  avatar: null,
  isOnline: false,
  lastSeenAt: null,
  ...overrides,
});
const spaceMembers = [person('Анна', { username: 'anna' }), person('Борис')];
const contacts = [
  person('Борис', { displayAlias: 'Брат', phone: '+7 (900) 123-45-67' }),
  person('Вера'),
  person('Помощник', { isBot: true }),
];

test.each([
  ['', ['Анна', 'Борис', 'Вера']],
  ['@ANN', ['Анна']],
  ['брат', ['Борис']],
  ['123-45', ['Борис']],
])('%j finds %j among space members and contacts', (query, expectedIds) => {
  expect(findMemberCandidates(spaceMembers, contacts, () => false, query).map(({ id }) => id)).toEqual(
    expectedIds,
  );
});

test('group members are not offered', () => {
  expect(findMemberCandidates(spaceMembers, contacts, (id) => id !== 'Вера', '')).toEqual([contacts[1]]);
});
