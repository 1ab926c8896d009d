import { useEffect, useState } from 'react';
import { listGroupsForAutoJoinPicker, setAutoJoinGroups } from '@/api/spaces-api';
import { decryptGroupTitle } from '@/crypto/metadata';
import type { AutoJoinGroup } from '@/model/types/spaces';
import { useGoBackFromHere } from '@/ui/back-button';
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
  const goBack = useGoBackFromHere();
  const [options, setOptions] = useState<DefaultGroupOption[] | null>(null);
  const [isLost, setLost] = useState(false);
  const [selectedIds, setSelectedIds] = useState<ReadonlySet<string>>(new Set());
  const { isBusy: isSaving, error, run } = useRequest();

  useEffect(() => {
    if (!spaceId) return;
    let isCurrent = true;
    loadOptions(spaceId).then(
      (found) => {
        if (!isCurrent) return;
        setOptions(found);
        const chosen = found.filter(({ autoJoinOnSpaceMembership }) => autoJoinOnSpaceMembership);
        setSelectedIds(new Set(chosen.map(({ id }) => id)));
      },
      () => isCurrent && setLost(true),
    );
    return () => {
      isCurrent = false;
    };
  }, [spaceId]);

  const toggle = (id: string) =>
    setSelectedIds((before) => {
      const next = new Set(before);
      if (!next.delete(id)) next.add(id);
      return next;
    });
  const save = async () => {
    if (!spaceId) return;
    await run(
      () => setAutoJoinGroups(spaceId, [...selectedIds]).then(goBack),
      'Не удалось сохранить изменения',
    );
  };
  return { options, isLost, selectedIds, toggle, isSaving, save, error };
}
