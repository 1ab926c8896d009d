import { useEffect, useState } from 'react';
import { getBotSpaceIds, getSpaces, inviteSpaceMember, removeSpaceMember } from '@/api/spaces-api';
import { resolveSpaceDisplayName } from '@/store/spaces-store';
import { useRequest } from '@/ui/use-request';

export interface BotSpaceRow {
  id: string;
  name: string;
  isLegacy: boolean;
  /** The bot is in the space; for the global one: it can be found from everywhere. */
  bound: boolean;
}

async function loadBotSpaces(botId: string) {
  const [spaces, { spaceIds, global }] = await Promise.all([getSpaces(), getBotSpaceIds(botId)]);
  const rows = await Promise.all(
    spaces
      .filter(({ isLegacy, myRole }) => isLegacy || myRole !== 'MEMBER')
      .map(async (space): Promise<BotSpaceRow> => {
        const { id, isLegacy } = space;
        const name = isLegacy ? 'Общее пространство' : await resolveSpaceDisplayName(space);
        return { id, name, isLegacy, bound: isLegacy ? global : spaceIds.includes(id) };
      }),
  );
  return { rows, global };
}

export function useBotSpaces(botId: string | undefined) {
  const [rows, setRows] = useState<BotSpaceRow[] | null>(null);
  const [isGlobal, setGlobal] = useState(true);
  const { isBusy: isChanging, error, setError, run } = useRequest();

  useEffect(() => {
    if (!botId) return;
    let isCurrent = true;
    loadBotSpaces(botId).then(
      (found) => {
        if (!isCurrent) return;
        setRows(found.rows);
        setGlobal(found.global);
      },
      () => {
        if (!isCurrent) return;
        setRows([]);
        setError('Не удалось загрузить пространства');
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [botId, setError]);

  const change = async (spaceId: string, bound: boolean) => {
    if (!botId) return;
    await run(
      async () => {
        await (bound ? inviteSpaceMember(spaceId, botId) : removeSpaceMember(spaceId, botId));
        setRows((before) => before?.map((row) => (row.id === spaceId ? { ...row, bound } : row)) ?? null);
      },
      bound ? 'Не удалось добавить бота в пространство' : 'Не удалось убрать бота из пространства',
    );
  };
  return { rows, isGlobal, isChanging, error, change };
}
