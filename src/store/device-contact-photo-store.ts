import { createAccountStore } from '@/core/account-store';
import { setDevicePhotoLookup } from '@/model/people';
import { cacheContactPhoto } from '@/session/native-push';
import {
  clearContactDevicePhotos,
  deleteContactDevicePhoto,
  listContactDevicePhotos,
  upsertContactDevicePhoto,
} from '@/storage/contacts';
import { createDevLogger } from '@/tools/dev-logger';

const log = createDevLogger('device-contact-photos');

interface DeviceContactPhotoState {
  /** Photos of phone-book entries that were matched to users of this service, as data URLs. */
  byUserId: Record<string, string>;
  load(): Promise<void>;
  set(userId: string, photo: string): Promise<void>;
  remove(userId: string): Promise<void>;
  /** Also deletes them from the device. */
  clear(): Promise<void>;
}

/** Notifications work without the photo. */
function updateNotificationAvatar(userId: string, photo: string | null) {
  cacheContactPhoto(userId, photo).catch(() => {});
}

/** Memory is authoritative; the next phone-book import makes up for a failed write. */
function logFailure(error: unknown) {
  log('photo not stored', { error });
}

export const useDeviceContactPhotoStore = createAccountStore<DeviceContactPhotoState>((set, get) => ({
  byUserId: {},

  async load() {
    try {
      const stored = await listContactDevicePhotos();
      set((state) => ({ byUserId: { ...stored, ...state.byUserId } }));
      for (const [userId, photo] of Object.entries(get().byUserId)) updateNotificationAvatar(userId, photo);
    } catch (error) {
      log('load failed', { error });
    }
  },

  async set(userId, photo) {
    if (get().byUserId[userId] === photo) return;
    set((state) => ({ byUserId: { ...state.byUserId, [userId]: photo } }));
    updateNotificationAvatar(userId, photo);
    await upsertContactDevicePhoto(userId, photo).catch(logFailure);
  },

  async remove(userId) {
    if (!(userId in get().byUserId)) return;
    set((state) => {
      const { [userId]: _, ...byUserId } = state.byUserId;
      return { byUserId };
    });
    updateNotificationAvatar(userId, null);
    await deleteContactDevicePhoto(userId).catch(logFailure);
  },

  async clear() {
    set({ byUserId: {} });
    await clearContactDevicePhotos().catch(logFailure);
  },
}));

setDevicePhotoLookup((userId) => useDeviceContactPhotoStore.getState().byUserId[userId] ?? null);
