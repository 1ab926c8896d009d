import { useEffect, useState } from 'react';
import { hasAlnumEdges, TITLE_RULE } from '@/model/profile-rules';
import { useGoBackFromHere } from '@/ui/back-button';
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
  const [subject, setSubject] = useState<Subject | null>(null);
  const [loadError, setLoadError] = useState<string | null>(null);
  const [saved, setSaved] = useState<Texts>({ name: '', description: '' });
  const [name, setName] = useState('');
  const [description, setDescription] = useState('');
  const { isBusy: isSaving, error, setError, run } = useRequest();
  const { avatar: picked, pickAvatar } = useAvatarChoice(null, setError);

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each id
  useEffect(() => {
    let isCurrent = true;
    load(id).then(
      ({ subject: found, texts }) => {
        if (!isCurrent) return;
        setSubject(found);
        setSaved(texts);
        setName(texts.name);
        setDescription(texts.description);
      },
      () => isCurrent && setLoadError(loadFailure),
    );
    return () => {
      isCurrent = false;
    };
  }, [id]);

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

  const save = async () => {
    if (!canSave) return;
    await run(async () => {
      await send(changes);
      goBack();
    }, 'Не удалось сохранить изменения');
  };
  return {
    ...{ subject, setSubject, loadError, name, setName, description, setDescription, pickAvatar },
    ...{ isSaving, canSave, save, setError },
    error: breaksRule && typedName ? TITLE_RULE : error,
    changes,
    /** The name went along with another change. */
    nameWasSaved: () => setSaved((before) => ({ ...before, name: typedName })),
    avatar: picked ?? subject?.avatarRef ?? null,
    shownName: typedName || saved.name || unnamed,
  };
}

export type EditForm = Omit<ReturnType<typeof useEditForm>, 'setSubject'>;
