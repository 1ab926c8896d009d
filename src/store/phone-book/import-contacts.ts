import { matchPhones } from '@/api/users-api';
import { perAccount } from '@/core/account-store';
import { accountGuard, LateAnswerError } from '@/core/this-account';
import { addressBookChanges } from '@/platform/address-book';
import { forgetRemovedContacts, listRemovedContacts } from '@/storage/contacts';
import { createDevLogger } from '@/tools/dev-logger';
import { useContactsStore } from '../contacts-store';
import { useDeviceContactPhotoStore } from '../device-contact-photo-store';
import { readContactPhotoAsDataUri } from './contact-photo';
import { readDeviceContactGroups } from './groups';
import { firstByPhone, syncPhoneBookToServer } from './sealed-phone-book';

const log = createDevLogger('phone-book-import');

export interface ContactImportResult {
  /** Added in this run. */
  matched: number;
  alreadyContacts: number;
  /** Numbers, each counted for each person who has it. */
  scannedDeviceContacts: number;
  /** These three are absent when the address book had no usable number. */
  foundOnServer?: number;
  withPhoto?: number;
  photosSaved?: number;
}

/** How the address book stood when it was brought in last. */
const imported = perAccount(() => ({ changes: null as number | null }));

/** Reads and sends the whole book once a start, and after it has changed. Answers how many contacts are new. */
export async function importChangedContacts(): Promise<number> {
  const last = imported();
  const changes = addressBookChanges();
  if (last.changes === changes) return 0;
  last.changes = changes;
  try {
    return (await importBook(listRemovedContacts)).matched;
  } catch (error) {
    last.changes = null;
    throw error;
  }
}

/** Removes the contacts that came from the book, until the next import brings them in again. Answers their number. */
export async function undoImports(): Promise<number> {
  imported().changes = null;
  const { contacts, removeImported } = useContactsStore.getState();
  const removed = await removeImported();
  await forgetRemovedContacts(contacts.map(({ id }) => id));
  return removed;
}

/** Whoever asks for it himself gets everybody, those he has removed before as well. */
export const importDeviceContacts = () => importBook(async () => new Set());

/** Makes contacts of the people in the device's address book who use this service, but for those left out. */
async function importBook(findLeftOut: () => Promise<ReadonlySet<string>>): Promise<ContactImportResult> {
  const guard = accountGuard();
  const groups = await readDeviceContactGroups();
  guard();
  const people = firstByPhone(groups);
  const result = { matched: 0, alreadyContacts: 0, scannedDeviceContacts: 0 };
  if (people.size === 0) return result;
  result.scannedDeviceContacts = groups.reduce((sum, { phones }) => sum + phones.length, 0);

  await syncPhoneBookToServer(groups).catch((error) => log('phone book not stored', { error }));
  guard();
  const found = await matchPhones([...people.keys()]);
  guard();
  // Who is a contact already, and under which name, has to be known before anybody gets one.
  await useContactsStore.getState().refresh();
  guard();
  const listWanted = async () => {
    const leftOut = await findLeftOut();
    guard();
    return found.filter(({ profile }) => !leftOut.has(profile.id));
  };

  const photos = { withPhoto: 0, photosSaved: 0 };
  for (const { phoneNormalized, profile } of await listWanted()) {
    const person = people.get(phoneNormalized);
    if (!person) continue;
    const photo = person.photoUri && (await readContactPhotoAsDataUri(person.photoUri));
    guard();
    if (person.photoUri) photos.withPhoto += 1;
    if (photo) photos.photosSaved += 1;
    await keepDevicePhoto(profile.id, person.photoUri, photo);
    guard();
    try {
      const isNew = !useContactsStore.getState().isContact(profile.id);
      if (isNew && (await findLeftOut()).has(profile.id)) continue; // removed since the import began
      guard();
      if (isNew) await useContactsStore.getState().add(profile.id, true);
      guard();
      await nameIfNameless(profile.id, person.name, isNew);
      guard();
      result[isNew ? 'matched' : 'alreadyContacts'] += 1;
      if (photo) await showIfWithoutPhoto(profile.id, photo);
    } catch (error) {
      if (error instanceof LateAnswerError) throw error;
      log('contact not imported', { id: profile.id, error }); // the others still are
    }
    guard();
  }
  await forgetPhotosExcept(new Set((await listWanted()).map(({ profile }) => profile.id)));
  guard();
  // Photos of the device stand beside the contacts: a fresh list lets everybody look again.
  useContactsStore.setState(({ contacts, contactsById }) => ({
    contacts: [...contacts],
    contactsById: { ...contactsById },
  }));
  return { ...result, foundOnServer: found.length, ...photos };
}

/** One that could not be read leaves the earlier one. */
async function keepDevicePhoto(userId: string, photoUri: string | null, photo: string | null) {
  const { set, remove } = useDeviceContactPhotoStore.getState();
  if (photo) await set(userId, photo);
  else if (!photoUri) await remove(userId);
}

/** The user's own name for somebody counts, also when this device cannot open it, or he has cleared it. */
async function nameIfNameless(userId: string, name: string, isNew: boolean) {
  const { contactsById, setAlias } = useContactsStore.getState();
  const contact = contactsById[userId];
  if (!contact || contact.aliasVersion) return;
  try {
    await setAlias(userId, name);
  } catch (error) {
    if (isNew || error instanceof LateAnswerError) throw error;
    log('contact not named', { userId, error }); // the next import tries again
  }
}

async function showIfWithoutPhoto(userId: string, photo: string) {
  const { contactsById, setCustomPhoto } = useContactsStore.getState();
  const contact = contactsById[userId];
  if (contact && !contact.photoVersion && !contact.customPhotoUri) await setCustomPhoto(userId, photo);
}

async function forgetPhotosExcept(userIds: ReadonlySet<string>) {
  const { byUserId, remove } = useDeviceContactPhotoStore.getState();
  for (const userId of Object.keys(byUserId)) if (!userIds.has(userId)) await remove(userId);
}
