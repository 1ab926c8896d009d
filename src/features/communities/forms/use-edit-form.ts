import { useState } from 'react';
import { hasAlnumEdges, TITLE_RULE } from '@/model/profile-rules';
import { useGoBackFromHere } from '@/ui/back-button';
import { useUnsavedScreen } from '@/ui/unsaved';
import { useContents } from '@/ui/use-contents';
import { useRequest } from '@/ui/use-request';
import { useAvatarChoice } from './use-avatar-choice';

interface Texts {
  name: string;
  description: string;
}

/** A group or a space with what its sealed texts say. */
export interface Opened<Subject> {
  subject: Subject;
  texts: Texts;
}

const NO_TEXTS: Texts = { name: '', description: '' };

interface EditFormOptions<Subject> {
  load(id: string): Promise<Opened<Subject>>;
  loadFailure: string;
  /** Gives the initials while there is no name. */
  unnamed: string;
  /** Gets only what was edited. The rest may not have opened, or somebody else has changed it. */
  send(changes: Partial<Texts> & { avatarRef?: string }): Promise<unknown>;
}

/** The name, picture and description of a group or a space while they are changed. */
export function useEditForm<Subject extends { avatarRef?: string | null }>(
  id: string,
  { load, loadFailure, unnamed, send }: EditFormOptions<Subject>,
) {
  const goBack = useGoBackFromHere();
  const { value: opened, missing, change: changeOpened } = useContents(id, () => load(id), loadFailure);
  const { subject = null, texts: saved = NO_TEXTS } = opened ?? {};
  /** Null until somebody types there. */
  const [typed, setTyped] = useState<Record<keyof Texts, string | null>>({ name: null, description: null });
  const name = typed.name ?? saved.name;
  const description = typed.description ?? saved.description;
  const { isBusy: isSaving, error, setError, run } = useRequest();
  const { avatar: picked, pickAvatar } = useAvatarChoice(null, setError);

  const typedName = name.trim();
  const typedDescription = description.trim();
  const changes = {
    name: typedName === saved.name.trim() ? undefined : typedName,
    description: typedDescription === saved.description.trim() ? undefined : typedDescription,
    avatarRef: picked ?? undefined,
  };
  const isChanged = Object.values(changes).some((value) => value !== undefined);
  const breaksRule = changes.name !== undefined && !hasAlnumEdges(typedName);
  const canSave = !isSaving && subject !== null && isChanged && !breaksRule;
  const letGo = useUnsavedScreen(changes.description !== undefined);

  const save = async () => {
    if (!canSave) return;
    await run(async () => {
      await send(changes);
      letGo();
      goBack();
    }, 'Не удалось сохранить изменения');
  };
  return {
    ...{ subject, missing, name, description, pickAvatar },
    setName: (text: string) => setTyped((before) => ({ ...before, name: text })),
    setDescription: (text: string) => setTyped((before) => ({ ...before, description: text })),
    /** The server has changed something else of it, and took the name that was typed here along. */
    takeSubject: (subject: Subject, withName: boolean) =>
      changeOpened(({ texts }) => ({ subject, texts: withName ? { ...texts, name: typedName } : texts })),
    ...{ isSaving, canSave, save, setError },
    error: breaksRule && typedName ? TITLE_RULE : error,
    changes,
    avatar: picked ?? subject?.avatarRef ?? null,
    shownName: typedName || saved.name || unnamed,
  };
}

export type EditForm = Omit<ReturnType<typeof useEditForm>, 'takeSubject'>;
