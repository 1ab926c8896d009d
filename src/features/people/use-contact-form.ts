import { useState } from 'react';
import { ImagePickerUnavailableError, pickAvatarDataUri } from '@/features/media/avatar/pick-avatar';
import { getDisplayName } from '@/model/people';
import type { Contact } from '@/model/types/people';
import { appAlert, askBefore } from '@/store/alert-store';
import { useContactsStore } from '@/store/contacts-store';
import { useGoBackFromHere } from '@/ui/back-button';
import { isAllowedName, joinAlias, splitAlias } from './alias-names';

const TRY_AGAIN = 'Проверьте соединение и попробуйте снова.';

/** What the user alone calls and notes about a contact. The photo is kept at once, the texts when they are saved. */
export function useContactForm(contact: Contact) {
  const { id } = contact;
  const goBack = useGoBackFromHere();
  const [[firstBefore, lastBefore]] = useState(() => splitAlias(contact.displayAlias));
  const [firstName, setFirstName] = useState(firstBefore);
  const [lastName, setLastName] = useState(lastBefore);
  const [note, setNote] = useState(contact.displayNote ?? '');
  const [state, setState] = useState<'idle' | 'saving' | 'failed'>('idle');
  const [isPicking, setPicking] = useState(false);
  const isFirstAllowed = isAllowedName(firstName, firstBefore);
  const isLastAllowed = isAllowedName(lastName, lastBefore);
  const canSave = isFirstAllowed && isLastAllowed && state !== 'saving';
  const store = useContactsStore.getState;

  const save = async () => {
    if (!canSave) return;
    setState('saving');
    try {
      await Promise.all([
        store().setAlias(id, joinAlias(firstName, lastName)),
        store().setNote(id, note.trim() || null),
      ]);
      setState('idle');
      goBack();
    } catch {
      setState('failed');
    }
  };
  /** `find` answers nothing when the photo stays. */
  const changePhoto = async (failure: string, find: () => Promise<string | null | undefined>) => {
    if (isPicking) return;
    setPicking(true);
    try {
      const photo = await find();
      if (photo !== undefined) await store().setCustomPhoto(id, photo);
    } catch (error) {
      if (error instanceof ImagePickerUnavailableError) {
        appAlert(
          'Обновите приложение',
          'Выбор фото недоступен в этой сборке — нужно пересобрать приложение.',
        );
      } else appAlert(failure, 'Попробуйте снова.');
    }
    setPicking(false);
  };
  const remove = async () => {
    try {
      await store().remove(id);
      goBack();
    } catch {
      appAlert('Не удалось удалить контакт', TRY_AGAIN);
    }
  };
  return {
    ...{ firstName, setFirstName, isFirstAllowed, lastName, setLastName, isLastAllowed, note, setNote },
    ...{ state, canSave, save, isPicking },
    pickPhoto: () =>
      changePhoto('Не удалось установить фото', async () => (await pickAvatarDataUri()) ?? undefined),
    removePhoto: () => changePhoto('Не удалось убрать фото', async () => null),
    askToRemove: () =>
      askBefore(
        'Удалить контакт?',
        `${getDisplayName(contact)} будет удалён(а) из ваших контактов.`,
        'Удалить',
        remove,
      ),
  };
}
