import type { ContactCard } from '@/model/contents/contact';
import { pickAddressBookEntry } from '@/platform/address-book';
import { ContactsPermissionDeniedError, ContactsUnavailableError } from '@/platform/address-book-types';
import { appAlert } from '@/store/alert-store';
import { addressBookCard } from './contact-card';

/** Returns null if nothing was picked, or a contact with neither name nor number. */
export async function pickPhoneBookContact(): Promise<ContactCard | null> {
  const entry = await pickAddressBookEntry();
  return entry && addressBookCard(entry);
}

export function phoneBookErrorAlert(error: unknown): void {
  if (error instanceof ContactsPermissionDeniedError) {
    appAlert('Нет доступа к контактам', 'Разрешите приложению доступ к контактам в настройках телефона.');
  } else if (error instanceof ContactsUnavailableError) {
    appAlert('Контакты недоступны', 'Обновите приложение до последней версии.');
  } else {
    appAlert('Не получилось', 'Попробуйте ещё раз.');
  }
}
