/** Each function returns a message for the user, or null if another account is displayed by now. */
import { clearPhoneBook } from '@/api/contacts-api';
import { AccountChangedError, throwInDecoyMode } from '@/core/current-account';
import { ContactsPermissionDeniedError, ContactsUnavailableError } from '@/platform/address-book-types';
import { getContactSyncSettings, setSyncContactsEnabled } from '@/storage/ui-state';
import { APPROVAL_REQUESTED } from '@/store/contacts-store';
import { useDeviceContactPhotoStore } from '@/store/device-contact-photo-store';
import { importDeviceContacts, undoImports } from '@/store/phone-book/import-contacts';

export async function runImportNow(): Promise<string | null> {
  try {
    const { matched, needsApproval } = await importDeviceContacts();
    if (matched > 0) return `Импортировано контактов: ${matched}`;
    return needsApproval ? APPROVAL_REQUESTED : 'Новых контактов не найдено';
  } catch (error) {
    if (error instanceof AccountChangedError) return null;
    if (error instanceof ContactsPermissionDeniedError) {
      return 'Нет доступа к контактам — разрешите его в настройках телефона';
    }
    return error instanceof ContactsUnavailableError
      ? 'Импорт контактов недоступен — обновите приложение'
      : 'Не удалось импортировать контакты';
  }
}

export async function deleteImported(): Promise<string | null> {
  try {
    throwInDecoyMode();
    const { syncContactsEnabled } = await getContactSyncSettings();
    // Turned off first: otherwise the contacts tab would import them again.
    await setSyncContactsEnabled(false);
    const removed = await removeImportedContacts().catch(async (error) => {
      // After another user has signed in, it would change their setting.
      if (!(error instanceof AccountChangedError)) await setSyncContactsEnabled(syncContactsEnabled);
      throw error;
    });
    return removed > 0 ? `Удалено контактов: ${removed}` : 'Данные импорта контактов удалены';
  } catch (error) {
    if (error instanceof AccountChangedError) return null;
    return 'Не удалось удалить импортированные контакты';
  }
}

async function removeImportedContacts(): Promise<number> {
  const removed = await undoImports();
  await clearPhoneBook();
  await useDeviceContactPhotoStore.getState().clear();
  return removed;
}
