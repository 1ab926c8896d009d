import { expect, test } from 'vitest';
import type { Contact } from '@/model/types/people';
import type { LocalConversationRecord } from '@/storage/types';
import { findMatchingPeople, listKnownPeople } from './picker-people';

const chat = (participantId: string, others: Partial<LocalConversationRecord> = {}) =>
  ({
    type: 'direct',
    participantId,
    participantUsername: participantId,
    ...others,
  }) as LocalConversationRecord;
const person = (id: string, others: Partial<Contact> = {}) => ({ id, username: id, ...others }) as Contact;

const chats = [
  chat('vera'),
  chat('weather_bot', { participantIsBot: true }),
  chat('vera'),
  chat('', { type: 'group' }),
  chat('me'),
];
const contacts = [person('oleg'), person('vera'), person('mama'), person('helper_bot', { isBot: true })];
const excluded = new Set(['me', 'oleg']);
const aliases: Record<string, string> = { mama: 'Мамочка' };
const ids = (people: { id: string }[]) => people.map(({ id }) => id);

test('people from chats come first, without duplicates, bots or excluded users', () => {
  expect(ids(listKnownPeople({ chats, contacts }, excluded))).toEqual(['vera', 'mama']);
});

test.each([
  ['', ['vera', 'mama']],
  [' @ ', ['vera', 'mama']],
  ['МАМОЧ', ['mama', 'marina']],
  ['@ver', ['vera', 'marina']],
])('searching for %o offers %o', (query, expected) => {
  const knownUsers = listKnownPeople({ chats, contacts }, excluded);
  const searchResults = [person('oleg'), person('marina'), person('bot', { isBot: true })];
  expect(ids(findMatchingPeople(query, knownUsers, searchResults, (id) => aliases[id], excluded))).toEqual(
    expected,
  );
});
