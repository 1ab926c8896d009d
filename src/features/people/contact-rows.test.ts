import { expect, test } from 'vitest';
import type { Contact } from '@/model/types/people';
import type { DeviceContactEntry } from '@/store/phone-book/people-to-invite';
import { contactsPaneRows, findContacts } from './contact-rows';

const contact = (id: string, more: Partial<Contact> = {}): Contact => ({
  ...{ id, displayName: id, username: null, email: '', avatar: null, isOnline: false, lastSeenAt: null },
  ...more,
});
const contacts = [
  contact('Анна'),
  contact('Борис', { displayAlias: 'Брат Анны' }),
  contact('Вера', { username: 'vera_p' }),
];
const toInvite: DeviceContactEntry[] = [
  { key: '7900', name: 'Жанна', photoUri: null, phone: '+7900', birthdayText: null },
];
const keysOf = (text: string, talksWith: string[] | null, spaceId: string | null = null) =>
  contactsPaneRows(findContacts(contacts, toInvite, text, talksWith && new Set(talksWith)), spaceId, {
    Борис: ['work'],
    Вера: ['home', 'work'],
  }).map(({ key }) => key);

test.each([
  ['', null, null, ['Анна', 'Борис', 'Вера', 'not-in-app-header', '7900']],
  ['анн', null, null, ['Анна', 'Борис', 'not-in-app-header', '7900']],
  ['анн', ['Борис'], null, ['Борис', 'Анна', 'not-in-app-header', '7900']],
  ['', null, 'work', ['Борис', 'Вера']],
  ['вер', null, null, ['Вера']],
  ['@Vera_P', null, null, ['Вера']],
])('searching for %j with chats with %j in the space %s finds %j', (text, talksWith, spaceId, keys) => {
  expect(keysOf(text, talksWith, spaceId)).toEqual(keys);
});
