import { expect, test, vi } from 'vitest';
import type { Contact } from '@/model/types/people';
import { addCardToAppContacts, findCardAccount } from './card-account';
import { listPickableContacts } from './card-contacts';
import { addressBookCard, contactToVcard, profileContactCard } from './contact-card';
import { canMessageCardOwner, canSaveCard } from './contact-card-size';

const EMPTY = { fullName: null, firstName: null, lastName: null, company: null, phones: [], emails: [] };

test.each([
  [
    { fullName: ' Анна Ли ', phones: [' 1', '1', ' '] },
    { name: 'Анна Ли', phones: ['1'] },
  ],
  [
    { firstName: 'Анна', lastName: 'Ли' },
    { name: 'Анна Ли', firstName: 'Анна', lastName: 'Ли' },
  ],
  [{ company: 'Пекарня' }, { name: 'Пекарня', organization: 'Пекарня' }],
  [{ phones: ['+7 999'] }, { name: '+7 999', phones: ['+7 999'] }],
  [{ emails: ['a@example.com'] }, null],
])('the address-book entry %o becomes the card %o', (entry, card) => {
  expect(addressBookCard({ ...EMPTY, ...entry })).toEqual(card && { phones: [], emails: [], ...card });
});

test('the vCard export escapes special characters', () => {
  const card = { name: 'Ли, Анна', phones: ['+7 1'], emails: ['a@example.com'], organization: 'A;B\nC\\' };
  expect(contactToVcard(card).split('\r\n')).toEqual([
    'BEGIN:VCARD',
    'VERSION:3.0',
    'FN:Ли\\, Анна',
    'N:;Ли\\, Анна;;;',
    'ORG:A\\;B\\nC\\\\',
    'TEL;TYPE=CELL:+7 1',
    'EMAIL:a@example.com',
    'END:VCARD',
  ]);
  expect(contactToVcard({ ...card, lastName: 'Ли' })).toContain('\r\nN:Ли;;;;\r\n');
});

const matchPhones = vi.hoisted(() => vi.fn());
vi.mock('@/api/users-api', () => ({ matchPhones }));
const contactsStore = vi.hoisted(() => ({ isContact: (id: string) => id === 'known', add: vi.fn() }));
vi.mock('@/store/contacts-store', () => ({ useContactsStore: { getState: () => contactsStore } }));

test('the account of a card is found by complete phone numbers, in card order, skipping bots', async () => {
  const match = (phoneNormalized: string, id: string, isBot = false) => ({
    phoneNormalized,
    profile: { id, isBot },
  });
  matchPhones.mockResolvedValue([
    match('79990000003', 'third'),
    match('79990000002', 'second'),
    match('79990000001', 'bot', true),
  ]);
  const phones = ['112', '8 999 000-00-01', '+7 (999) 000-00-02', '89990000003'];
  expect(await findCardAccount({ name: 'Анна', phones, emails: [] })).toBe('second');
  expect(matchPhones).toHaveBeenCalledExactlyOnceWith(['79990000001', '79990000002', '79990000003']);
  expect(await findCardAccount({ name: 'Анна', phones: ['112'], emails: [] })).toBeNull();
});

test("adding a card's person to the contacts skips existing contacts", async () => {
  for (const userId of ['known', 'new']) {
    expect(await addCardToAppContacts({ name: 'Анна', phones: [], emails: [], userId })).toBe(userId);
  }
  expect(contactsStore.add).toHaveBeenCalledExactlyOnceWith('new');
});

const contact = (id: string, displayName: string, overrides: Partial<Contact> = {}): Contact => ({
  id,
  displayName,
  username: `name_${id}`,
  email: '',
  avatar: null,
  isOnline: false,
  lastSeenAt: null,
  ...overrides,
});
const CONTACTS = [
  contact('1', 'Яков', { phone: '+7 (912) 345-67-89', phoneVerified: true }),
  contact('2', 'Ёлкин', { phone: '+7 900', phoneVerified: false }),
  contact('3', 'Егоров', { displayAlias: 'Сосед' }),
  contact('4', 'Жуков', { phone: '+7 901' }),
  contact('5', 'Бот', { isBot: true, phone: '+7 902' }),
];

test.each([
  ['attach', '  ', ['2', '4', '3', '1']],
  ['attach', '@@NAME_4', ['4']],
  ['attach', 'сос', ['3']],
  ['attach', '23-45', ['1']],
  ['attach', '91', []],
  ['bot', '', ['4', '1']],
] as const)('the %s picker lists for "%s": %o', (mode, query, ids) => {
  expect(listPickableContacts(CONTACTS, mode, query).map(({ id }) => id)).toEqual(ids);
});

test('a shared contact has the name that the user gave the person, and no email address', () => {
  const person = contact('1', 'Яков', { email: 'y@example.com', phone: '+7 1' });
  expect(profileContactCard(person, 'Дядя')).toEqual({
    name: 'Дядя',
    phones: ['+7 1'],
    emails: [],
    userId: '1',
    username: 'name_1',
  });
});

test.each([
  [{ userId: 'me', phones: ['1'] }, false, true],
  [{ userId: 'other' }, true, false],
  [{ phones: ['1'] }, true, true],
  [{ emails: ['a@example.com'] }, false, true],
  [{}, false, false],
])('the card %o offers to message the person: %s, to save the contact: %s', (fields, canMessage, canSave) => {
  const card = { name: 'Анна', phones: [], emails: [], ...fields };
  expect([canMessageCardOwner(card, 'me'), canSaveCard(card)]).toEqual([canMessage, canSave]);
});
