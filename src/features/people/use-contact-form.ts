import { useState } from 'react';
import { ImagePickerUnavailableError, pickAvatarDataUri } from '@/features/media/avatar/pick-avatar';
import type { Contact } from '@/model/types/people';
import { appAlert } from '@/store/alert-store';
import { useContactsStore } from '@/store/contacts-store';
import { useGoBackIfFocused } from '@/ui/back-button';
import { useUnsavedScreenGuard } from '@/ui/unsaved-guard';
import { isAllowedName, joinAlias, splitAlias } from './alias-names';
import { confirmRemoveContact } from './remove-contact';

/** Manages the user's own name and note for a contact, and the photo, which is saved immediately. */
export function useContactForm(contact: Contact) {
  const { id } = contact;
  const goBack = useGoBackIfFocused();
  const before = splitAlias(contact.displayAlias);
  // Null until edited: a text of the contact may be decrypted while its field is displayed.
  const [typedName, setTypedName] = useState<typeof before | null>(null);
  const [typedNote, setTypedNote] = useState<string | null>(null);
  const [firstName, lastName] = typedName ?? before;
  const note = typedNote ?? contact.displayNote ?? '';
  const [state, setState] = useState<'idle' | 'saving' | 'failed'>('idle');
  const [isPicking, setPicking] = useState(false);
  const isFirstAllowed = isAllowedName(firstName, before[0]);
  const isLastAllowed = isAllowedName(lastName, before[1]);
  const canSave = isFirstAllowed && isLastAllowed && state !== 'saving';
  const store = useContactsStore.getState;

  const newName = joinAlias(firstName, lastName);
  const newNote = note.trim() || null;
  // An empty field may hold a text that is not decrypted here: sending it unedited would delete the text.
  const isRenamed = typedName !== null && newName !== (contact.displayAlias || null);
  const isNoted = typedNote !== null && newNote !== (contact.displayNote || null);
  const letGo = useUnsavedScreenGuard(isRenamed || isNoted);
  const leave = () => {
    letGo();
    goBack();
  };

  const save = async () => {
    if (!canSave) return;
    setState('saving');
    try {
      await Promise.all([
        isRenamed && store().setAlias(id, newName),
        isNoted && store().setNote(id, newNote),
      ]);
      setState('idle');
      leave();
    } catch {
      setState('failed');
    }
  };
  /** `find` returns undefined if the photo does not change. */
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
  return {
    ...{ firstName, isFirstAllowed, lastName, isLastAllowed, note },
    setFirstName: (text: string) => setTypedName([text, lastName]),
    setLastName: (text: string) => setTypedName([firstName, text]),
    setNote: setTypedNote,
    /** Stored, but not decrypted on this device; some can never be decrypted again. */
    isNameEncrypted: Boolean(contact.aliasCiphertext && !contact.displayAlias),
    isNoteEncrypted: Boolean(contact.noteCiphertext && !contact.displayNote),
    ...{ state, canSave, save, isPicking },
    pickPhoto: () =>
      changePhoto('Не удалось установить фото', async () => (await pickAvatarDataUri()) ?? undefined),
    removePhoto: () => changePhoto('Не удалось убрать фото', async () => null),
    askToRemove: () => confirmRemoveContact(id, leave),
  };
}
