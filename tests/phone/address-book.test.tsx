import { expect, jest, test } from '@jest/globals';
import { requireNativeModule } from 'expo';
import { startActivityAsync } from 'expo-intent-launcher';
import { openNewAddressBookEntry, pickAddressBookEntry, readAddressBook } from '@/platform/address-book';

jest.mock('expo-intent-launcher', () => ({ startActivityAsync: jest.fn() }));

test("the phone's address book can be read, and the user can pick a contact from it", async () => {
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

test('if the phone cannot parse a date, contacts are read without birthdays', async () => {
  const { Contact } = requireNativeModule<{ Contact: { getAllDetails(fields: string[]): Promise<unknown> } }>(
    'ExpoContactsNext',
  );
  const read = Contact.getAllDetails;
  jest.spyOn(Contact, 'getAllDetails').mockImplementation(async (fields) => {
    if (fields.includes('dates')) throw new Error('Invalid date format');
    return read(fields);
  });
  expect(await readAddressBook()).toMatchObject([{ name: 'Анна Ли', birthday: null }]);
});

test('the form for a new contact is filled in with at most three phone numbers and email addresses', async () => {
  await openNewAddressBookEntry({ name: 'Анна', phones: ['1', '2', '3', '4'], emails: ['a@example.com'] });
  expect(startActivityAsync).toHaveBeenCalledWith('android.intent.action.INSERT', {
    data: 'content://com.android.contacts/contacts',
    extra: { name: 'Анна', phone: '1', secondary_phone: '2', tertiary_phone: '3', email: 'a@example.com' },
  });
});
