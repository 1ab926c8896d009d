import { useState } from 'react';
import { AccountChangedError } from '@/core/current-account';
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
  const originalName = splitAlias(contact.displayAlias);
  // Null until edited: a text of the contact may be decrypted while its field is displayed.
  const [typedName, setTypedName] = useState<typeof originalName | null>(null);
  const [typedNote, setTypedNote] = useState<string | null>(null);
  const [firstName, lastName] = typedName ?? originalName;
  const note = typedNote ?? contact.displayNote ?? '';
  const [state, setState] = useState<'idle' | 'saving' | 'failed'>('idle');
  const [isPicking, setPicking] = useState(false);
  const isFirstNameAllowed = isAllowedName(firstName, originalName[0]);
  const isLastNameAllowed = isAllowedName(lastName, originalName[1]);
  const canSave = isFirstNameAllowed && isLastNameAllowed && state !== 'saving';
  const store = useContactsStore.getState;

  const newName = joinAlias(firstName, lastName);
  const newNote = note.trim() || null;
  // An empty field may hold a text that is not decrypted here: sending it unedited would delete the text.
  const isNameChanged = typedName !== null && newName !== (contact.displayAlias || null);
  const isNoteChanged = typedNote !== null && newNote !== (contact.displayNote || null);
  const releaseGuard = useUnsavedScreenGuard(isNameChanged || isNoteChanged);
  const closeForm = () => {
    releaseGuard();
    goBack();
  };

  const save = async () => {
    if (!canSave) return;
    setState('saving');
    try {
      await Promise.all([
        isNameChanged && store().setAlias(id, newName),
        isNoteChanged && store().setNote(id, newNote),
      ]);
      setState('idle');
      closeForm();
    } catch {
      setState('failed');
    }
  };
  /** `getPhoto` returns undefined if the photo does not change. */
  const changePhoto = async (failure: string, getPhoto: () => Promise<string | null | undefined>) => {
    if (isPicking) return;
    setPicking(true);
    try {
      const photo = await getPhoto();
      if (photo !== undefined) await store().setCustomPhoto(id, photo);
    } catch (error) {
      if (error instanceof AccountChangedError) return;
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
    firstName,
    isFirstNameAllowed,
    lastName,
    isLastNameAllowed,
    note,
    setFirstName: (text: string) => setTypedName([text, lastName]),
    setLastName: (text: string) => setTypedName([firstName, text]),
    setNote: setTypedNote,
    /** Stored, but not decrypted on this device; some can never be decrypted again. */
    isNameEncrypted: Boolean(contact.aliasCiphertext && !contact.displayAlias),
    isNoteEncrypted: Boolean(contact.noteCiphertext && !contact.displayNote),
    state,
    canSave,
    save,
    isPicking,
    pickPhoto: () =>
      changePhoto('Не удалось установить фото', async () => (await pickAvatarDataUri()) ?? undefined),
    removePhoto: () => changePhoto('Не удалось убрать фото', async () => null),
    confirmRemove: () => confirmRemoveContact(id, closeForm),
  };
}
