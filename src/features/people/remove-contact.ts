import { AccountChangedError } from '@/core/current-account';
import { getDisplayName } from '@/model/people';
import { appAlert, confirmAction } from '@/store/alert-store';
import { useContactsStore } from '@/store/contacts-store';

/** Asks first: the user's own name, note and photo for the contact are lost. Shows errors, never throws. */
export function confirmRemoveContact(userId: string, onRemoved?: () => void) {
  const { contactsById, remove } = useContactsStore.getState();
  const contact = contactsById[userId];
  if (!contact) return;
  confirmAction(
    'Удалить контакт?',
    `${getDisplayName(contact)} будет удалён(а) из ваших контактов.`,
    'Удалить',
    async () => {
      try {
        await remove(userId);
        onRemoved?.();
      } catch (error) {
        if (error instanceof AccountChangedError) return;
        appAlert('Не удалось удалить контакт', 'Проверьте соединение и попробуйте снова.');
      }
    },
  );
}
