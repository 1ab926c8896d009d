import { expect, test } from 'vitest';
import type { StickerLink } from '@/model/contents/sticker';
import type { Sticker, StickerPack } from '@/model/types/stickers';
import {
  buildEmojiEntries,
  buildEmojiSearchEntries,
  countEmojiColumns,
  type EmojiEntry,
} from './emoji-entries';
import {
  buildStickerEntries,
  buildStickerSearchEntries,
  type StickerListEntry,
  stickerGrid,
} from './sticker-entries';

test.each([
  [50, 1],
  [392, 8],
])('a list %d wide has %d emoji columns', (width, columns) => {
  expect(countEmojiColumns(width)).toBe(columns);
});

const describeEmojiEntry = (entry: EmojiEntry | undefined) =>
  entry && ('heading' in entry ? entry.heading : entry.emojis.join(''));

test('frequent emoji come first, in at most two rows, and all keys are unique', () => {
  const frequent = ['🔥', 'a', '😀', '😂', '👍', '🎉'];
  const entries = buildEmojiEntries(2, frequent);
  expect(entries.slice(0, 4).map(describeEmojiEntry)).toEqual([
    'Часто используемые',
    '🔥😀',
    '😂👍',
    'Смайлы и люди',
  ]);
  expect(new Set(entries.map(({ key }) => key)).size).toBe(entries.length);
  expect(describeEmojiEntry(buildEmojiEntries(2, [])[0])).toBe('Смайлы и люди');
});

test('an emoji in two categories is found once', () => {
  const found = buildEmojiSearchEntries(100, 'cat').flatMap((entry) =>
    'emojis' in entry ? entry.emojis : [],
  );
  expect(found).toContain('😻');
  expect(new Set(found).size).toBe(found.length);
});

test.each([
  [392, { columns: 5, cell: 76 }],
  [840, { columns: 8, cell: 103 }],
])('a list %d wide has the sticker grid %o', (width, grid) => {
  expect(stickerGrid(width)).toEqual(grid);
});

const links = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ id: `${index}` }) as StickerLink);
const pack = (id: string, count: number): StickerPack => ({
  id,
  title: `pack ${id}`,
  stickers: links(count) as unknown as Sticker[],
  stickerCount: count,
  isOwn: false,
});
/**
 * Describes a row by its number of stickers, after a "+" if the row starts with the tile for creating one.
 */
const describeStickerEntry = (entry: StickerListEntry) => {
  if (entry.kind === 'row') return `${entry.create ? '+' : ''}${entry.stickers.length}`;
  if (entry.kind === 'header') return entry.title;
  return 'text' in entry ? entry.text : entry.kind;
};

test.each([
  [{ recent: 0 }, ['Недавние', '+0', 'Наборов пока нет — нажмите ⚙, чтобы добавить']],
  [{ recent: 0, hasFailed: true }, ['Недавние', '+0', 'Не удалось загрузить — проверьте соединение']],
  [{ recent: 12, unavailable: true }, ['Недавние', '+4', '5']],
  [{ recent: 4, loaded: false }, ['Недавние', '+4', 'skeleton']],
  [
    { recent: 0, packs: [pack('a', 6), pack('b', 0)] },
    ['Недавние', '+0', 'pack a', '5', '1', 'pack b', 'В наборе пока нет стикеров'],
  ],
])('the sticker list with %j is %j', ({ recent, ...state }, expected) => {
  const content = {
    columns: 5,
    packs: [],
    loaded: true,
    unavailable: false,
    ...state,
    recent: links(recent),
  };
  expect(buildStickerEntries(content).map(describeStickerEntry)).toEqual(expected);
});

test.each([
  [
    6,
    1,
    'loading' as const,
    ['spinner', 'Результаты поиска', '5', '1', 'Результаты глобального поиска', '1'],
  ],
  [0, 0, 'loading' as const, ['spinner']],
  [0, 0, 'success' as const, ['Ничего не нашли']],
  [0, 0, 'error' as const, ['Не удалось выполнить поиск. Проверьте подключение.']],
])(
  'the search results with %d stickers, %d GIFs and status %s are %j',
  (stickers, gifs, status, expected) => {
    const entries = buildStickerSearchEntries({ stickers: links(stickers), gifs: links(gifs) }, status, 5);
    expect(entries.map(describeStickerEntry)).toEqual(expected);
  },
);
