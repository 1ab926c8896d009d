import { useState } from 'react';
import { listGroupsForAutoJoinPicker, setAutoJoinGroups } from '@/api/spaces-api';
import { decryptGroupTitle } from '@/crypto/metadata';
import type { AutoJoinGroup } from '@/model/types/spaces';
import { useGoBackIfFocused } from '@/ui/back-button';
import { usePageQuery } from '@/ui/use-page-query';
import { useRequest } from '@/ui/use-request';

export interface DefaultGroupOption extends AutoJoinGroup {
  displayTitle: string;
}

async function loadOptions(spaceId: string): Promise<DefaultGroupOption[]> {
  const groups = await listGroupsForAutoJoinPicker(spaceId);
  return Promise.all(
    groups.map(async (group) => {
      const { id, titleCiphertext } = group;
      const title = titleCiphertext ? await decryptGroupTitle(id, titleCiphertext) : null;
      return { ...group, displayTitle: title || 'Группа' };
    }),
  );
}

export function useDefaultGroups(spaceId: string | undefined) {
  const goBack = useGoBackIfFocused();
  const { value: options, loadError } = usePageQuery(
    spaceId,
    () => loadOptions(spaceId!),
    'Не удалось загрузить группы',
  );
  /** Groups selected or deselected here. The others are as on the server. */
  const [toggled, setToggled] = useState<Readonly<Record<string, boolean>>>({});
  const isSelected = ({ id, autoJoinOnSpaceMembership }: AutoJoinGroup) =>
    toggled[id] ?? autoJoinOnSpaceMembership;
  const { isBusy: isSaving, error, run } = useRequest();

  const toggle = (group: AutoJoinGroup) =>
    setToggled((previous) => ({ ...previous, [group.id]: !isSelected(group) }));
  const save = async () => {
    if (!spaceId || !options) return;
    await run(async () => {
      // Another admin may have selected or deleted some in the meantime.
      const groups = await listGroupsForAutoJoinPicker(spaceId);
      const selectedIds = groups.filter(isSelected).map(({ id }) => id);
      await setAutoJoinGroups(spaceId, selectedIds);
      goBack();
    }, 'Не удалось сохранить изменения');
  };
  return { options, loadError, isSelected, toggle, isSaving, save, error };
}
