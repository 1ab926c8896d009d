import { getBotSpaceIds, getSpaces, inviteSpaceMember, removeSpaceMember } from '@/api/spaces-api';
import { resolveSpaceDisplayName } from '@/store/spaces-store';
import { usePageQuery } from '@/ui/use-page-query';
import { useRequest } from '@/ui/use-request';

export interface BotSpaceRow {
  id: string;
  name: string;
  isLegacy: boolean;
  /** The bot is in the space. In the global space, it can be found from everywhere. */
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
  const {
    value,
    loadError,
    change: updateRows,
  } = usePageQuery(botId, () => loadBotSpaces(botId!), 'Не удалось загрузить пространства');
  const { isBusy: isChanging, error, run } = useRequest();

  const change = async (spaceId: string, bound: boolean) => {
    if (!botId) return;
    await run(
      async () => {
        await (bound ? inviteSpaceMember(spaceId, botId) : removeSpaceMember(spaceId, botId));
        updateRows(({ rows, global }) => ({
          rows: rows.map((row) => (row.id === spaceId ? { ...row, bound } : row)),
          global,
        }));
      },
      bound ? 'Не удалось добавить бота в пространство' : 'Не удалось убрать бота из пространства',
    );
  };
  return {
    rows: value?.rows,
    isGlobal: value?.global !== false,
    loadError,
    isChanging,
    error,
    change,
  };
}
