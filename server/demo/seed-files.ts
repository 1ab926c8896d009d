/** Groups in which users have shared photos, videos, voice messages, songs and a document. */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { MessageAttachment } from '../../src/model/contents/attachments';
import {
  createDemoActions,
  type DemoTools,
  findPeople,
  IGOR,
  LENA,
  MARINA,
  SONYA,
  TIMUR,
} from './demo-actions.ts';

const FOLDER = path.join(import.meta.dirname, 'files');
const MINUTE_MS = 60_000;

type Line = [person: number, text: string, ...files: string[]];

const LAKE: Line[] = [
  [TIMUR, 'Собрал список, чтобы ничего не забыть', 'veshchi.pdf'],
  [IGOR, '', 'igor.m4a'],
  [SONYA, '', 'sonya.m4a'],
  [MARINA, '', 'marina.m4a'],
  [TIMUR, '', 'timur.mp4'],
  [MARINA, 'Первый вечер и следующий день', 'zakat.jpg', 'noch.jpg', 'utro.jpg', 'polden.jpg', 'sosny.jpg'],
  [IGOR, 'Полдень, ни ветерка', 'ozero.mp4'],
  [SONYA, 'Хочу обратно 😍'],
];

const SONGS: Line[] = [
  [SONYA, 'Записали с Леной у костра. Наушники обязательны!'],
  [SONYA, '', 'most-v-tumane.mp3', 'elektrichka-v-desyat.mp3', 'ugli.mp3'],
  [TIMUR, '«Угли» уже на повторе'],
];

/** Typical camera files: a 12-megapixel photo, one stored sideways, and a panorama. */
const PHOTOS: Line[] = [
  [
    MARINA,
    'Рассвет снимала без сжатия: приблизьте, видно каждую ёлку',
    'rassvet.jpg',
    'prichal.jpg',
    'panorama.jpg',
  ],
  [TIMUR, 'Панорама просится на стену'],
];

/** Extends the actions of the demo users with messages that have files. */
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
  const { accounts, sendLines, openGroup, markAllRead } = createFileActions(tools);
  if (!accounts[MARINA] || !accounts[SONYA]) return;
  const start = clock.now();
  clock.set(start - 300 * MINUTE_MS);
  const songs = await openGroup(SONYA, 'Музыка в дорогу', [MARINA, TIMUR, LENA]);
  await sendLines(songs, SONGS);
  await markAllRead(SONYA, songs);
  clock.set(start - 120 * MINUTE_MS);
  const lake = await openGroup(MARINA, 'Выходные у озера', [IGOR, SONYA, TIMUR]);
  await sendLines(lake, LAKE);
  await markAllRead(MARINA, lake);
}

export async function seedPhotos(tools: DemoTools) {
  const { clock } = tools.core;
  const { accounts, sendLines, openGroup, markAllRead } = createFileActions(tools);
  if (!accounts[MARINA]) return;
  clock.set(clock.now() - 60 * MINUTE_MS);
  const walk = await openGroup(MARINA, 'Фотопрогулка', [IGOR, TIMUR]);
  await sendLines(walk, PHOTOS);
  await markAllRead(MARINA, walk);
}
