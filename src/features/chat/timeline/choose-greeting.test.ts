import { expect, test, vi } from 'vitest';
import type { Sticker, StickerPack } from '@/model/types/stickers';
import { chooseGreeting } from './choose-greeting';

const api = vi.hoisted(() => ({ fetchCatalog: vi.fn(), fetchPack: vi.fn() }));
vi.mock('@/api/stickers-api', async (original) => ({ ...(await original<object>()), ...api }));

const pack = (id: string, emojis: string[], stickerCount = emojis.length): StickerPack => ({
  id,
  title: id,
  stickers: emojis.map((emoji): Sticker => {
    return { id: id + emoji, packId: id, width: 1, height: 1, emojis: emoji, mime: 'image/webp' };
  }),
  stickerCount,
  isOwn: false,
});

test('a waving sticker is preferred, even from a pack whose stickers load later', async () => {
  api.fetchCatalog.mockResolvedValue([pack('cats', ['😀', '❤️']), pack('later', [], 2), pack('empty', [])]);
  api.fetchPack.mockResolvedValue(pack('later', ['😀', '👋🏽']));
  expect(await chooseGreeting()).toMatchObject({ id: 'later👋🏽' });
  expect(api.fetchPack).toHaveBeenCalledExactlyOnceWith('later');
});

test('without a waving sticker any other will do, and a pack that fails to load is skipped', async () => {
  api.fetchCatalog.mockResolvedValue([pack('lost', [], 2), pack('cats', ['😀'])]);
  api.fetchPack.mockRejectedValue(new Error('no network'));
  expect(await chooseGreeting()).toMatchObject({ id: 'cats😀' });
  api.fetchCatalog.mockResolvedValue([pack('lost', [], 2)]);
  expect(await chooseGreeting()).toBeNull();
});
