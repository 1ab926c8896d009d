import { getSpace, updateSpace } from '@/api/spaces-api';
import { type DecryptedSubject, useEditForm } from '@/features/communities/forms/use-edit-form';
import type { Space } from '@/model/types/spaces';
import { resolveSpaceDescription, resolveSpaceDisplayName, useSpacesStore } from '@/store/spaces-store';

async function loadSpace(spaceId: string): Promise<DecryptedSubject<Space>> {
  const space = await getSpace(spaceId);
  const [name, description] = await Promise.all([
    resolveSpaceDisplayName(space),
    resolveSpaceDescription(space),
  ]);
  return { subject: space, texts: { name, description: description ?? '' } };
}

export function useSpaceForm(spaceId: string) {
  return useEditForm(spaceId, {
    load: loadSpace,
    loadFailure: 'Не удалось загрузить пространство',
    fallbackName: 'Пространство',
    async send({ avatarRef, ...texts }) {
      await updateSpace(spaceId, { ...texts, avatarUri: avatarRef });
      void useSpacesStore.getState().refresh();
    },
  });
}
