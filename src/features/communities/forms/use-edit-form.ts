import { useState } from 'react';
import { hasAlnumEdges, TITLE_RULE } from '@/model/profile-rules';
import { useGoBackIfFocused } from '@/ui/back-button';
import { useUnsavedScreenGuard } from '@/ui/unsaved-guard';
import { usePageQuery } from '@/ui/use-page-query';
import { useRequest } from '@/ui/use-request';
import { useAvatarChoice } from './use-avatar-choice';

interface Texts {
  name: string;
  description: string;
}

/** A group or space with its decrypted texts. */
export interface DecryptedSubject<Subject> {
  subject: Subject;
  texts: Texts;
}

const NO_TEXTS: Texts = { name: '', description: '' };

interface EditFormOptions<Subject> {
  load(id: string): Promise<DecryptedSubject<Subject>>;
  loadFailure: string;
  /** Provides the initials while there is no name. */
  fallbackName: string;
  /** Receives only the edited fields. The others may still be encrypted, or changed by another user. */
  send(changes: Partial<Texts> & { avatarRef?: string }): Promise<unknown>;
}

/** Manages edits to the name, avatar and description of a group or space. */
export function useEditForm<Subject extends { avatarRef?: string | null }>(
  id: string,
  { load, loadFailure, fallbackName, send }: EditFormOptions<Subject>,
) {
  const goBack = useGoBackIfFocused();
  const { value: loaded, loadError, change: changeLoaded } = usePageQuery(id, () => load(id), loadFailure);
  const { subject = null, texts: saved = NO_TEXTS } = loaded ?? {};
  /** Null until edited. */
  const [edits, setEdits] = useState<Record<keyof Texts, string | null>>({ name: null, description: null });
  const name = edits.name ?? saved.name;
  const description = edits.description ?? saved.description;
  const { isBusy: isSaving, error, setError, run } = useRequest();
  const { avatar: pickedAvatar, pickAvatar } = useAvatarChoice(null, setError);

  const typedName = name.trim();
  const typedDescription = description.trim();
  const changes = {
    name: typedName === saved.name.trim() ? undefined : typedName,
    description: typedDescription === saved.description.trim() ? undefined : typedDescription,
    avatarRef: pickedAvatar ?? undefined,
  };
  const isChanged = Object.values(changes).some((value) => value !== undefined);
  const hasInvalidName = changes.name !== undefined && !hasAlnumEdges(typedName);
  const canSave = !isSaving && subject !== null && isChanged && !hasInvalidName;
  const releaseGuard = useUnsavedScreenGuard(changes.description !== undefined);

  const save = async () => {
    if (!canSave) return;
    await run(async () => {
      await send(changes);
      releaseGuard();
      goBack();
    }, 'Не удалось сохранить изменения');
  };
  return {
    subject,
    loadError,
    name,
    description,
    pickAvatar,
    setName: (text: string) => setEdits((previous) => ({ ...previous, name: text })),
    setDescription: (text: string) => setEdits((previous) => ({ ...previous, description: text })),
    /** Applies a subject returned by another request, which also saved the typed name if `isNameSaved`. */
    applySubject: (subject: Subject, isNameSaved: boolean) =>
      changeLoaded(({ texts }) => ({ subject, texts: isNameSaved ? { ...texts, name: typedName } : texts })),
    isSaving,
    canSave,
    save,
    setError,
    error: hasInvalidName && typedName ? TITLE_RULE : error,
    changes,
    avatar: pickedAvatar ?? subject?.avatarRef ?? null,
    displayName: typedName || saved.name || fallbackName,
  };
}

export type EditForm = Omit<ReturnType<typeof useEditForm>, 'applySubject'>;
