import { matchPhones } from '@/api/users-api';
import { perAccount } from '@/core/account-store';
import { AccountChangedError, createAccountGuard } from '@/core/current-account';
import { getAddressBookVersion } from '@/platform/address-book';
import { isConnectionError } from '@/session/request-errors';
import { forgetRemovedContacts, listRemovedContacts } from '@/storage/contacts';
import { createDevLogger } from '@/tools/dev-logger';
import { useContactsStore } from '../contacts-store';
import { useDeviceContactPhotoStore } from '../device-contact-photo-store';
import { readContactPhotoAsDataUri } from './contact-photo';
import { firstByPhone, syncPhoneBookToServer } from './encrypted-phone-book';
import { readDeviceContactGroups } from './groups';

const log = createDevLogger('phone-book-import');

export interface ContactImportResult {
  /** Added by this import. */
  matched: number;
  /** A parent has to approve at least one contact first. */
  needsApproval?: boolean;
  alreadyContacts: number;
  /** Phone numbers, each counted once per person who has it. */
  scannedDeviceContacts: number;
  /** These three are missing when the address book had no usable number. */
  foundOnServer?: number;
  withPhoto?: number;
  photosSaved?: number;
}

/** The version of the address book that was last imported. */
const getLastImport = perAccount(() => ({ version: null as number | null }));

/** Imports the address book once per start and after each change. Returns the number of new contacts. */
export async function importChangedContacts(): Promise<number> {
  const lastImport = getLastImport();
  const version = getAddressBookVersion();
  if (lastImport.version === version) return 0;
  lastImport.version = version;
  try {
    return (await importAddressBook(listRemovedContacts)).matched;
  } catch (error) {
    lastImport.version = null;
    throw error;
  }
}

/** Removes the imported contacts, until the next import adds them again. Returns their number. */
export async function undoImports(): Promise<number> {
  getLastImport().version = null;
  const { contacts, removeImported } = useContactsStore.getState();
  const removed = await removeImported();
  await forgetRemovedContacts(contacts.map(({ id }) => id));
  return removed;
}

/** An import started by the user includes everyone, even contacts they have removed. */
export const importDeviceContacts = () => importAddressBook(async () => new Set());

/**
 * Adds people in the device's address book who use this service to the contacts, except the excluded ones.
 */
async function importAddressBook(
  listExcluded: () => Promise<ReadonlySet<string>>,
): Promise<ContactImportResult> {
  const checkAccount = createAccountGuard();
  const groups = await readDeviceContactGroups();
  checkAccount();
  const people = firstByPhone(groups);
  const result: ContactImportResult = { matched: 0, alreadyContacts: 0, scannedDeviceContacts: 0 };
  if (people.size === 0) return result;
  result.scannedDeviceContacts = groups.reduce((sum, { phones }) => sum + phones.length, 0);

  await syncPhoneBookToServer(groups).catch((error) => log('uploading the phone book failed', { error }));
  checkAccount();
  const registered = await matchPhones([...people.keys()]);
  checkAccount();
  // The existing contacts and their names must be known before anyone is added.
  await useContactsStore.getState().refresh();
  checkAccount();
  const listPeopleToImport = async () => {
    const excluded = await listExcluded();
    checkAccount();
    return registered.filter(({ profile }) => !excluded.has(profile.id));
  };

  const photos = { withPhoto: 0, photosSaved: 0 };
  let connectionError: unknown;
  for (const { phoneNormalized, profile } of await listPeopleToImport()) {
    const person = people.get(phoneNormalized);
    if (!person) continue;
    const photo = person.photoUri && (await readContactPhotoAsDataUri(person.photoUri));
    checkAccount();
    if (person.photoUri) photos.withPhoto += 1;
    if (photo) photos.photosSaved += 1;
    await saveDevicePhoto(profile.id, person.photoUri, photo);
    checkAccount();
    const isNew = !useContactsStore.getState().isContact(profile.id);
    try {
      if (isNew && (await listExcluded()).has(profile.id)) continue; // removed since the import started
      checkAccount();
      const needsApproval = isNew && (await useContactsStore.getState().add(profile.id, profile));
      checkAccount();
      if (needsApproval) {
        result.needsApproval = true;
        continue;
      }
      await setMissingAlias(profile.id, person.name, isNew);
      checkAccount();
      result[isNew ? 'matched' : 'alreadyContacts'] += 1;
      if (photo) await setMissingPhoto(profile.id, photo);
    } catch (error) {
      if (error instanceof AccountChangedError) throw error;
      log('importing a contact failed', { id: profile.id, error }); // the import continues with the others
      if (isNew && isConnectionError(error)) connectionError = error;
    }
    checkAccount();
  }
  await removePhotosExcept(new Set((await listPeopleToImport()).map(({ profile }) => profile.id)));
  checkAccount();
  // Photos from the device are stored apart from the contacts: a new list makes every view read them again.
  useContactsStore.setState(({ contacts, contactsById }) => ({
    contacts: [...contacts],
    contactsById: { ...contactsById },
  }));
  if (connectionError && result.matched === 0) throw connectionError;
  return { ...result, foundOnServer: registered.length, ...photos };
}

/** Keeps the previous photo if the new one could not be read. */
async function saveDevicePhoto(userId: string, photoUri: string | null, photo: string | null) {
  const { set, remove } = useDeviceContactPhotoStore.getState();
  if (photo) await set(userId, photo);
  else if (!photoUri) await remove(userId);
}

/**
 * An alias that the user has chosen is kept, even if this device cannot decrypt it or the user has cleared
 * it.
 */
async function setMissingAlias(userId: string, name: string, isNew: boolean) {
  const { contactsById, setAlias } = useContactsStore.getState();
  const contact = contactsById[userId];
  if (!contact || contact.aliasVersion) return;
  try {
    await setAlias(userId, name);
  } catch (error) {
    if (isNew || error instanceof AccountChangedError) throw error;
    log('naming a contact failed', { userId, error }); // the next import tries again
  }
}

async function setMissingPhoto(userId: string, photo: string) {
  const { contactsById, setCustomPhoto } = useContactsStore.getState();
  const contact = contactsById[userId];
  if (contact && !contact.photoVersion && !contact.customPhotoUri) await setCustomPhoto(userId, photo);
}

async function removePhotosExcept(userIds: ReadonlySet<string>) {
  const { byUserId, remove } = useDeviceContactPhotoStore.getState();
  for (const userId of Object.keys(byUserId)) if (!userIds.has(userId)) await remove(userId);
}
