import { useEffect, useState } from 'react';
import { getSpace, updateSpace } from '@/api/spaces-api';
import { refuseDecoy } from '@/core/this-account';
import { hasAlnumEdges } from '@/features/auth/profile-rules';
import { useAvatarChoice } from '@/features/groups/use-avatar-choice';
import type { Space } from '@/model/types/spaces';
import { resolveSpaceDescription, resolveSpaceDisplayName, useSpacesStore } from '@/store/spaces-store';
import { useGoBack } from '@/ui/back-button';

interface Loaded {
  space: Space;
  name: string;
  description: string;
}

async function loadSpace(spaceId: string): Promise<Loaded> {
  refuseDecoy();
  const space = await getSpace(spaceId);
  const [name, description] = await Promise.all([
    resolveSpaceDisplayName(space),
    resolveSpaceDescription(space),
  ]);
  return { space, name, description: description ?? '' };
}

export function useSpaceForm(spaceId: string) {
  const goBack = useGoBack();
  const [loaded, setLoaded] = useState<Loaded | null>(null);
  const [loadError, setLoadError] = useState<string | null>(null);
  const [name, setName] = useState('');
  const [description, setDescription] = useState('');
  const [isSaving, setSaving] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const { avatar: picked, pickAvatar } = useAvatarChoice(null, setError);

  useEffect(() => {
    let isCurrent = true;
    loadSpace(spaceId).then(
      (found) => {
        if (!isCurrent) return;
        setLoaded(found);
        setName(found.name);
        setDescription(found.description);
      },
      () => isCurrent && setLoadError('Не удалось загрузить пространство'),
    );
    return () => {
      isCurrent = false;
    };
  }, [spaceId]);

  const typedName = name.trim();
  const typedDescription = description.trim();
  // What nobody edited is not sent: the name may not have opened, or another administrator changed it.
  const changes = {
    name: typedName === loaded?.name ? undefined : typedName,
    description: typedDescription === loaded?.description ? undefined : typedDescription,
    avatarUri: picked ?? undefined,
  };
  const isChanged = Object.values(changes).some((value) => value !== undefined);
  const canSave = !isSaving && loaded !== null && isChanged && hasAlnumEdges(typedName);

  const save = async () => {
    if (!canSave) return;
    setSaving(true);
    setError(null);
    try {
      await updateSpace(spaceId, changes);
      void useSpacesStore.getState().refresh();
      goBack();
    } catch {
      setError('Не удалось сохранить изменения');
      setSaving(false);
    }
  };
  return {
    ...{ loadError, name, setName, description, setDescription, pickAvatar, isSaving, canSave, save, error },
    space: loaded?.space,
    avatar: picked ?? loaded?.space.avatarRef ?? null,
    shownName: typedName || loaded?.name || 'Пространство',
  };
}

export type SpaceForm = ReturnType<typeof useSpaceForm>;
