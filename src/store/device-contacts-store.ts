import { createAccountStore, perAccount } from '@/core/account-store';
import { ContactsPermissionDeniedError, ContactsUnavailableError } from '@/platform/address-book-types';
import { deleteFile } from '@/platform/files';
import { onBackOnline } from '@/session/server-events';
import { accountFilePath, decoyAwareFile } from '@/storage/decoy-aware-files';
import { createDevLogger } from '@/tools/dev-logger';
import { createStaleResponseGuard } from '@/tools/stale-response-guard';
import {
  type DeviceContactEntry,
  getUnregisteredDeviceContacts,
  getUnregisteredFromServerPhoneBook,
} from './phone-book/people-to-invite';

const log = createDevLogger('device-contacts-store');

/** Contains names of people outside this service, so the file is deleted with its account. */
const cacheFile = perAccount(
  () => ({ path: accountFilePath('device-contacts') }),
  ({ path }) => void deleteFile(path).catch((error) => log('cache not deleted', { error })),
);

interface DeviceContactsState {
  /** People in the address book who have no account yet. */
  entries: DeviceContactEntry[];
  /** `entries` are up to date, not only cached. Until then, each visit to the contacts tries again. */
  isLoaded: boolean;
  hasFailed: boolean;
  /** Loads the previous result, unless the address book has already been read again. */
  loadCached(): Promise<void>;
  refresh(): Promise<void>;
}

async function findUnregisteredContacts(): Promise<DeviceContactEntry[]> {
  try {
    return await getUnregisteredDeviceContacts();
  } catch (error) {
    const isUnavailable =
      error instanceof ContactsUnavailableError || error instanceof ContactsPermissionDeniedError;
    if (!isUnavailable) throw error;
    return getUnregisteredFromServerPhoneBook();
  }
}

export const useDeviceContactsStore = createAccountStore<DeviceContactsState>(
  (set, get) => {
    const responseGuard = createStaleResponseGuard();
    return {
      entries: [],
      isLoaded: false,
      hasFailed: false,

      async loadCached() {
        const stored: unknown = JSON.parse((await decoyAwareFile(cacheFile().path).read()) ?? 'null');
        if (Array.isArray(stored) && !get().isLoaded) set({ entries: stored as DeviceContactEntry[] });
      },

      async refresh() {
        const file = decoyAwareFile(cacheFile().path);
        try {
          await responseGuard.request(findUnregisteredContacts, async (entries) => {
            set({ entries, isLoaded: true, hasFailed: false });
            if (get().entries !== entries) return; // another user has signed in
            await file
              .write(JSON.stringify(entries))
              .catch((error) => log('cache write failed (non-fatal)', { error }));
          });
        } catch (error) {
          log('refresh failed', { error });
          set({ hasFailed: true });
        }
      },
    };
  },
  { load: (store) => store.getState().loadCached() },
);

onBackOnline(() => {
  const { hasFailed, refresh } = useDeviceContactsStore.getState();
  if (hasFailed) void refresh();
});
