/** Three sticker packs for every demo user, and a group that talks in stickers, GIFs and reactions. */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { addSticker, createPack, installPack, type Sticker } from '../api/stickers-store.ts';
import { validateStickerImage } from '../core/sticker-image.ts';
import { createDemoActions, type DemoTools, findPeople, IGOR, MARINA, SONYA, TIMUR } from './demo-actions.ts';

const FOLDER = path.join(import.meta.dirname, 'animated');
const MINUTE_MS = 60_000;
const ANIMATION = { mime: 'application/x-tgsticker', width: 512, height: 512 };

type Line = [
  person: number,
  kind: 'text' | 'sticker' | 'gif',
  value: string,
  ...reactions: [number, string][],
];

/** Stickers are identified by one of their emoji, GIFs by a search term. */
const LINES: Line[] = [
  [SONYA, 'text', 'Нарисовала наклейки для нашего похода!', [MARINA, '😍'], [IGOR, '🔥'], [TIMUR, '🔥']],
  [SONYA, 'sticker', '🦊'],
  [IGOR, 'sticker', '🎒', [SONYA, '👏']],
  [MARINA, 'sticker', '🥰'],
  [TIMUR, 'gif', 'ура', [SONYA, '❤️'], [MARINA, '😂']],
  [IGOR, 'text', '🔥'],
];

export async function seedStickers(tools: DemoTools) {
  const { core } = tools;
  const accounts = findPeople(tools);
  const stickers: Sticker[] = [];
  const { packs }: { packs: { title: string; stickers: { file: string; emojis: string }[] }[] } = JSON.parse(
    readFileSync(path.join(FOLDER, 'index.json'), 'utf8'),
  );
  for (const { title, stickers: entries } of packs) {
    const { id: packId } = createPack(core, title, null);
    for (const { file, emojis } of entries) {
      const bytes = readFileSync(path.join(FOLDER, file));
      stickers.push(
        await addSticker(core, { packId, emojis, ...(validateStickerImage(bytes) ?? ANIMATION) }, bytes),
      );
    }
    for (const account of accounts) if (account) installPack(core, account.id, packId);
  }

  if (!accounts[MARINA] || !accounts[SONYA]) return;
  const { request, say, isMember, openGroup, markAllRead } = createDemoActions(tools, accounts);
  core.clock.set(core.clock.now() - 60 * MINUTE_MS);
  const chatId = await openGroup(SONYA, 'Наклейки', [MARINA, IGOR, TIMUR]);

  async function createContent(person: number, kind: Line[1], value: string) {
    if (kind === 'text') return value;
    if (kind === 'gif') {
      const path = `/gifs/search?q=${encodeURIComponent(value)}`;
      const [{ id, gifUrl, width, height, title }] = (await request(person, 'GET', path)).results;
      return ` GIFLINK1 ${JSON.stringify({ i: id, u: gifUrl, w: width, h: height, t: title })}`;
    }
    const { id, width, height, emojis, packId, mime } = stickers.find((sticker) =>
      sticker.emojis.includes(value),
    )!;
    const url = `${core.apiUrl()}/stickers/file/${id}`;
    return ` STICKER1 ${JSON.stringify({ i: id, u: url, w: width, h: height, e: emojis, p: packId, m: mime })}`;
  }
  for (const [person, kind, value, ...reactions] of LINES) {
    core.clock.set(core.clock.now() + 5 * MINUTE_MS);
    if (!isMember(person, chatId)) continue;
    const messageId = await say(person, chatId, await createContent(person, kind, value));
    for (const [reader, emoji] of reactions.filter(([reader]) => isMember(reader, chatId))) {
      await request(reader, 'PUT', `/conversations/${chatId}/messages/${messageId}/reactions`, { emoji });
    }
  }
  await markAllRead(MARINA, chatId);
}
