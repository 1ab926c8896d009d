import type { StateCreator } from 'zustand';
import { addContact, getContacts, removeContact, removeImportedContacts } from '@/api/contacts-api';
import { createAccountStore } from '@/core/account-store';
import { AccountChangedError, rejectIfAccountChanged } from '@/core/current-account';
import { debouncePerAccount } from '@/core/debounce';
import { getAccountKey } from '@/crypto/account-key';
import {
  aliasField,
  decryptContacts,
  deleteDecryptedFields,
  type EncryptedContactField,
  getOutdatedValue,
  noteField,
  photoField,
  type SendOptions,
  sendFieldValue,
} from '@/messaging/encrypted-contact-fields';
import type { Contact, UserSummary } from '@/model/types/people';
import { cacheContactPhoto } from '@/session/native-push';
import { prefetchNotificationAvatar } from '@/session/notifications';
import { isBackgroundConnection } from '@/session/realtime';
import { onEventOrReconnect, onServerEvent } from '@/session/server-events';
import {
  deleteLocalContact,
  deleteLocalContactsNotIn,
  listLocalContacts,
  upsertLocalContacts,
} from '@/storage/contacts';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import { createStaleResponseGuard } from '@/tools/stale-response-guard';
import { useAuthStore } from './auth-store';
import { useDeviceContactPhotoStore } from './device-contact-photo-store';
import { toast } from './toast';

const log = createDevLogger('contacts-store');

/** The server reports changes, so `refreshIfStale` reloads the list only after this time. */
const LIST_TTL_MS = 600_000;

export const APPROVAL_REQUESTED = 'Ограничение родительского контроля — запрос отправлен родителю';

interface ContactsState {
  contacts: Contact[];
  contactsById: Record<string, Contact>;
  /** A list was displayed, or a refresh has finished. */
  isLoaded: boolean;
  /** The request failed: an empty list means nothing. */
  hasFailed: boolean;
  loadLocalFirst(): Promise<void>;
  refresh(): Promise<void>;
  refreshIfStale(): Promise<void>;
  /**
   * Returns whether a parent has to approve the contact first. An import, which may add hundreds, passes the
   * person as `imported`: they appear without fetching the whole list again.
   */
  add(userId: string, imported?: UserSummary): Promise<boolean>;
  remove(userId: string): Promise<void>;
  /** Removes the contacts added by the phone-book import and returns their number. */
  removeImported(): Promise<number>;
  isContact(userId: string): boolean;
  /** Blank texts clear the alias or note. */
  setAlias(userId: string, alias: string | null): Promise<void>;
  setNote(userId: string, note: string | null): Promise<void>;
  setCustomPhoto(userId: string, photoUri: string | null): Promise<void>;
}

async function fetchContacts() {
  const fetched = await getContacts();
  const { contactsById } = useContactsStore.getState();
  return { fetched, decrypted: await rejectIfAccountChanged(decryptContacts(fetched, contactsById)) };
}

const initialize: StateCreator<ContactsState> = (set, get) => {
  function show(contacts: Contact[]) {
    const { contacts: displayed, contactsById, isLoaded } = get();
    // Unchanged contacts stay the same objects, so that their rows are not re-rendered.
    const records = contacts.map((contact) => {
      const current = contactsById[contact.id];
      return current && isSameRecord(current, contact) ? current : contact;
    });
    const isSameList =
      displayed.length === records.length && records.every((contact, index) => contact === displayed[index]);
    if (isLoaded && isSameList) return;
    set({ contacts: records, contactsById: byId(records), isLoaded: true });
  }

  function change(userId: string, fields: Partial<Contact>) {
    if (!get().contactsById[userId]) return;
    const contacts = get().contacts.map((contact) =>
      contact.id === userId ? { ...contact, ...fields } : contact,
    );
    set({ contacts, contactsById: byId(contacts) });
  }

  async function showLocalContacts() {
    const stored = await listLocalContacts();
    if (stored.length > 0) show(await rejectIfAccountChanged(decryptContacts(stored, byId(stored))));
  }

  const responseGuard = createStaleResponseGuard();
  let fetchedAt = 0;

  async function applyFetched({ fetched, decrypted }: Awaited<ReturnType<typeof fetchContacts>>) {
    fetchedAt = Date.now();
    show(decrypted);
    set({ hasFailed: false });
    for (const contact of get().contacts) {
      void uploadLegacyPhoto(contact);
      prefetchNotificationAvatar(contact.avatarUrl ?? null);
      // Notifications work without the photo.
      if (contact.customPhotoUri) cacheContactPhoto(contact.id, contact.customPhotoUri).catch(() => {});
    }
    void reencryptOutdatedFields();
    await upsertLocalContacts(fetched);
    await deleteLocalContactsNotIn(fetched.map(({ id }) => id));
  }

  async function refresh() {
    if (useAuthStore.getState().status !== 'authenticated') return;
    try {
      await responseGuard.request(fetchContacts, applyFetched);
    } catch (error) {
      log('refresh failed', { error });
      set({ hasFailed: true });
    }
    if (!get().isLoaded) set({ isLoaded: true });
  }

  async function changeField(
    field: EncryptedContactField,
    userId: string,
    value: string | null,
    options?: SendOptions,
  ) {
    const encrypted = await rejectIfAccountChanged(
      sendFieldValue(field, userId, get().contactsById[userId], value, options),
    );
    responseGuard.invalidate();
    change(userId, field.toContactFields(encrypted, value));
    try {
      await field.writeCache(userId, { value, version: encrypted.version });
      const contact = get().contactsById[userId];
      if (contact) await upsertLocalContacts([contact]);
    } catch (error) {
      // The server has the value; the next refresh brings it to the device.
      log('changed contact not stored locally', { userId, error });
    }
  }

  /** Set once the account key is available: one pass over the contacts is enough. */
  let hasReencrypted = false;

  /**
   * Re-encrypts with the account key what an earlier version encrypted in its own format. Likewise what is
   * encrypted with a former account key: other devices may not have it.
   */
  async function reencryptOutdatedFields() {
    if (hasReencrypted) return;
    const accountKey = await getAccountKey().catch(() => null);
    if (!accountKey || hasReencrypted) return; // a concurrent call may have been faster
    hasReencrypted = true;
    for (const { id } of get().contacts) {
      try {
        for (const field of [aliasField, noteField, photoField]) {
          const contact = get().contactsById[id];
          const value =
            contact && (await rejectIfAccountChanged(getOutdatedValue(field, contact, accountKey)));
          if (value) await changeField(field, id, value, { requireAccountKey: true });
        }
      } catch (error) {
        if (error instanceof AccountChangedError) return;
        log('encrypting a contact again failed', { id, error });
      }
    }
  }

  /** Contacts whose photo from this device is being uploaded, or is already on the server. */
  const uploadedPhotos = new Set<string>();

  async function uploadLegacyPhoto({ id, photoCiphertext, customPhotoUri }: Contact) {
    if (photoCiphertext || !customPhotoUri || uploadedPhotos.has(id)) return;
    uploadedPhotos.add(id);
    try {
      await changeField(photoField, id, customPhotoUri);
    } catch (error) {
      uploadedPhotos.delete(id);
      log('uploading a photo from this device failed', { id, error });
    }
  }

  return {
    contacts: [],
    contactsById: {},
    isLoaded: false,
    hasFailed: false,

    async loadLocalFirst() {
      await useDeviceContactPhotoStore.getState().load();
      try {
        await showLocalContacts();
      } catch (error) {
        log('loadLocalFirst failed', { error });
      }
    },

    refresh,
    async refreshIfStale() {
      if (get().hasFailed || isOver(fetchedAt, LIST_TTL_MS)) await refresh();
    },

    async add(userId, imported) {
      const needsApproval = await addContact(userId, imported !== undefined);
      responseGuard.invalidate();
      if (needsApproval && !imported) toast(APPROVAL_REQUESTED);
      // After a failed refresh, the person may already be a contact with an alias.
      if (!imported || get().hasFailed) await refresh();
      else if (!needsApproval && !get().isContact(userId)) show([...get().contacts, imported]);
      return needsApproval;
    },

    async remove(userId) {
      await removeContact(userId);
      responseGuard.invalidate();
      const contacts = get().contacts.filter(({ id }) => id !== userId);
      set({ contacts, contactsById: byId(contacts) });
      try {
        await deleteLocalContact(userId);
        await useDeviceContactPhotoStore.getState().remove(userId);
        await deleteDecryptedFields(userId);
      } catch (error) {
        // The next refresh deletes the row, too.
        log('removed contact still stored locally', { userId, error });
      }
    },

    async removeImported() {
      const removed = await removeImportedContacts();
      responseGuard.invalidate();
      await refresh();
      return removed;
    },

    isContact: (userId) => userId in get().contactsById,

    setAlias: (userId, alias) => changeField(aliasField, userId, alias?.trim() || null),
    setNote: (userId, note) => changeField(noteField, userId, note?.trim() || null),
    async setCustomPhoto(userId, photoUri) {
      const previousPhotoUri = get().contactsById[userId]?.customPhotoUri;
      change(userId, { customPhotoUri: photoUri });
      try {
        await changeField(photoField, userId, photoUri);
      } catch (error) {
        change(userId, { customPhotoUri: previousPhotoUri });
        throw error;
      }
    },
  };
};

export const useContactsStore = createAccountStore(initialize, {
  async load({ getState }) {
    await getState().loadLocalFirst();
    await getState().refresh();
  },
});

/** Debounced, because another device may be importing a whole phone book. */
const refreshDebounced = debouncePerAccount(() => {
  const { refresh, refreshIfStale } = useContactsStore.getState();
  // Returning to the app opens another connection.
  return isBackgroundConnection() ? refreshIfStale() : refresh();
});
onEventOrReconnect('contacts.changed', refreshDebounced);
onServerEvent('person.changed', ({ userId }) => {
  if (useContactsStore.getState().isContact(userId)) refreshDebounced();
});

/** Distinguishes what an empty list means: no contacts, still loading, or a failed request. */
export const contactsStatus = ({ contacts, isLoaded, hasFailed }: ContactsState) => {
  if (contacts.length > 0 || (isLoaded && !hasFailed)) return 'success';
  return isLoaded ? 'error' : 'loading';
};

function byId(contacts: Contact[]): Record<string, Contact> {
  return Object.fromEntries(contacts.map((contact) => [contact.id, contact]));
}

function isSameRecord(a: Contact, b: Contact): boolean {
  const keys = Object.keys({ ...a, ...b }) as (keyof Contact)[];
  return keys.every((key) => a[key] === b[key]);
}
