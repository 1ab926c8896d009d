import { ContactsPermissionDeniedError, ContactsUnavailableError } from '@/platform/address-book-types';
import { appAlert } from '@/store/alert-store';

export function phoneBookErrorAlert(error: unknown): void {
  if (error instanceof ContactsPermissionDeniedError) {
    appAlert('Нет доступа к контактам', 'Разрешите приложению доступ к контактам в настройках телефона.');
  } else if (error instanceof ContactsUnavailableError) {
    appAlert('Контакты недоступны', 'Обновите приложение до последней версии.');
  } else {
    appAlert('Не получилось', 'Попробуйте ещё раз.');
  }
}
