import { expect, test, vi } from 'vitest';
import { ApiError } from '@/session/api-client';

const getBotInfo = vi.hoisted(() => vi.fn());
vi.mock('@/api/bot-platform-api', () => ({ getBotInfo }));
vi.mock('@/storage/ui-state', () => ({
  getSavedBotCards: async () => '{"old":{"name":"Погода"},"broken":7}',
  saveBotCards: async () => {},
}));

const { useBotStore } = await import('./bot-store');
const names = () =>
  Object.fromEntries(Object.entries(useBotStore.getState().byKey).map(([key, { info }]) => [key, info.name]));

test('a bot is fetched once, again when forced, and keeps its card when that fails', async () => {
  getBotInfo.mockImplementation(async (id: string, chatId?: string) => ({
    name: `${id} ${chatId ?? ''}`.trim(),
  }));
  const { load } = useBotStore.getState();
  await Promise.all([load('news'), load('news'), load('news', 'chat')]);
  await load('news');
  expect(getBotInfo).toHaveBeenCalledTimes(2);
  await load('news', undefined, /* force */ true);
  expect(getBotInfo).toHaveBeenCalledTimes(3);
  getBotInfo.mockRejectedValue(new ApiError(500, null));
  await load('news', undefined, /* force */ true);
  expect(names()).toEqual({ news: 'news', 'news:chat': 'news chat' });
});
