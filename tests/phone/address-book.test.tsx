import { expect, jest, test } from '@jest/globals';
import { startActivityAsync } from 'expo-intent-launcher';
import { openNewAddressBookEntry, pickAddressBookEntry, readAddressBook } from '@/platform/address-book';

jest.mock('expo-intent-launcher', () => ({ startActivityAsync: jest.fn() }));

test('the address book of the phone is read, and lets its owner pick somebody', async () => {
  expect(await readAddressBook()).toEqual([
    {
      name: 'Анна Ли',
      phones: ['+7 999 000-00-01'],
      photoUri: 'content://photos/1',
      birthday: { day: 3, month: 4, year: null },
    },
  ]);
  expect(await pickAddressBookEntry()).toEqual({
    fullName: 'Анна Ли',
    firstName: 'Анна',
    lastName: 'Ли',
    company: null,
    phones: ['+7 999 000-00-01'],
    emails: ['anna@example.com'],
  });
});

test('the form for a new entry begins with three numbers and addresses at most', async () => {
  await openNewAddressBookEntry({ name: 'Анна', phones: ['1', '2', '3', '4'], emails: ['a@example.com'] });
  expect(startActivityAsync).toHaveBeenCalledWith('android.intent.action.INSERT', {
    data: 'content://com.android.contacts/contacts',
    extra: { name: 'Анна', phone: '1', secondary_phone: '2', tertiary_phone: '3', email: 'a@example.com' },
  });
});
