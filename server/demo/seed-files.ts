/** Groups in which users have shared photos, videos, voice messages, songs and a document. */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { MessageAttachment } from '../../src/model/contents/attachments';
import { createDemoActions, type DemoTools, findPeople } from './demo-actions.ts';

const FOLDER = path.join(import.meta.dirname, 'files');
const MINUTE_MS = 60_000;

type Line = [person: number, text: string, ...files: string[]];

const LAKE: Line[] = [
  [3, 'Собрал список, чтобы ничего не забыть', 'veshchi.pdf'],
  [1, '', 'igor.m4a'],
  [2, '', 'sonya.m4a'],
  [0, '', 'marina.m4a'],
  [3, '', 'timur.mp4'],
  [0, 'Первый вечер и следующий день', 'zakat.jpg', 'noch.jpg', 'utro.jpg', 'polden.jpg', 'sosny.jpg'],
  [1, 'Полдень, ни ветерка', 'ozero.mp4'],
  [2, 'Хочу обратно 😍'],
];

const SONGS: Line[] = [
  [2, 'Записали с Леной у костра. Наушники обязательны!'],
  [2, '', 'most-v-tumane.mp3', 'elektrichka-v-desyat.mp3', 'ugli.mp3'],
  [3, '«Угли» уже на повторе'],
];

/** Typical camera files: a 12-megapixel photo, one stored sideways, and a panorama. */
const PHOTOS: Line[] = [
  [
    0,
    'Рассвет снимала без сжатия: приблизьте, видно каждую ёлку',
    'rassvet.jpg',
    'prichal.jpg',
    'panorama.jpg',
  ],
  [3, 'Панорама просится на стену'],
];

/** Extends the cast with messages that have files. */
export function createFileActions(tools: DemoTools, accounts = findPeople(tools)) {
  const { core } = tools;
  const actions = createDemoActions(tools, accounts);
  const { isMember, say, upload } = actions;
  const index: ({ file: string } & MessageAttachment)[] = JSON.parse(
    readFileSync(path.join(FOLDER, 'index.json'), 'utf8'),
  );

  /** Uploads the files and returns the text of a message with them. */
  async function attach(person: number, chatId: string, text: string, files: string[]) {
    if (files.length === 0) return text;
    const attachments = [];
    for (const name of files) {
      const { file, ...metadata } = index.find((entry) => entry.file === name)!;
      attachments.push({
        ...metadata,
        ...(await upload(person, chatId, readFileSync(path.join(FOLDER, file)))),
      });
    }
    return ` ATT1 ${JSON.stringify({ c: text, a: attachments })}`;
  }

  async function sendLines(chatId: string, lines: Line[]) {
    for (const [person, text, ...files] of lines) {
      core.clock.set(core.clock.now() + 7 * MINUTE_MS);
      if (!isMember(person, chatId)) continue;
      await say(person, chatId, await attach(person, chatId, text, files));
    }
  }

  return { accounts, attach, sendLines, ...actions };
}

export async function seedFiles(tools: DemoTools) {
  const { clock } = tools.core;
  const { accounts, sendLines, openGroup, readAll } = createFileActions(tools);
  if (!accounts[0] || !accounts[2]) return;
  const start = clock.now();
  clock.set(start - 300 * MINUTE_MS);
  const songs = await openGroup(2, 'Музыка в дорогу', [0, 3, 5]);
  await sendLines(songs, SONGS);
  await readAll(2, songs);
  clock.set(start - 120 * MINUTE_MS);
  const lake = await openGroup(0, 'Выходные у озера', [1, 2, 3]);
  await sendLines(lake, LAKE);
  await readAll(0, lake);
}

export async function seedPhotos(tools: DemoTools) {
  const { clock } = tools.core;
  const { accounts, sendLines, openGroup, readAll } = createFileActions(tools);
  if (!accounts[0]) return;
  clock.set(clock.now() - 60 * MINUTE_MS);
  const walk = await openGroup(0, 'Фотопрогулка', [1, 3]);
  await sendLines(walk, PHOTOS);
  await readAll(0, walk);
}
