import { expect, test } from 'vitest';
import type { Contact } from '@/model/types/people';
import type { DeviceContactEntry } from '@/store/phone-book/people-to-invite';
import { buildContactsPaneRows, findContacts } from './contact-rows';

const contact = (id: string, overrides: Partial<Contact> = {}): Contact => ({
  id,
  displayName: id,
  username: null,
  email: '',
  avatar: null,
  isOnline: false,
  lastSeenAt: null,
  ...overrides,
});
const contacts = [
  contact('Анна'),
  contact('Борис', { displayAlias: 'Брат Анны' }),
  contact('Вера', { username: 'vera_p' }),
];
const toInvite: DeviceContactEntry[] = [
  { key: '7900', name: 'Жанна', photoUri: null, phone: '+7900', birthdayText: null },
];
const keysOf = (text: string, chatPartnerIds: string[] | null, spaceId: string | null = null) =>
  buildContactsPaneRows(
    findContacts(contacts, toInvite, text, chatPartnerIds && new Set(chatPartnerIds)),
    spaceId,
    {
      Борис: ['work'],
      Вера: ['home', 'work'],
    },
  ).map(({ key }) => key);

test.each([
  ['', null, null, ['Анна', 'Борис', 'Вера', 'not-in-app-header', '7900']],
  ['анн', null, null, ['Анна', 'Борис', 'not-in-app-header', '7900']],
  ['анн', ['Борис'], null, ['Борис', 'Анна', 'not-in-app-header', '7900']],
  ['', null, 'work', ['Борис', 'Вера']],
  ['вер', null, null, ['Вера']],
  ['@Vera_P', null, null, ['Вера']],
])('the search %j with chat partners %j in the space %s finds %j', (text, chatPartnerIds, spaceId, keys) => {
  expect(keysOf(text, chatPartnerIds, spaceId)).toEqual(keys);
});
