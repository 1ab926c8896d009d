import { searchEmojis } from '../emoji-search';
import { EMOJI_CATEGORIES } from '../emoji-table';
import { PANEL_EMOJIS } from '../noto-emoji';

/** Left and right padding of each row. */
export const SIDE_PADDING = 8;
export const CELL_SIZE = 46;
const MAX_FREQUENT_ROWS = 2;

/** The panel uses other names for these than the rest of the app. */
const HEADINGS: Readonly<Record<string, string>> = {
  smileys: 'Смайлы и люди',
  activities: 'Занятия',
  objects: 'Объекты',
};

/** A row of the emoji list. */
export type EmojiEntry = { key: string; heading: string } | { key: string; emojis: string[] };

export const countEmojiColumns = (width: number) =>
  Math.max(1, Math.floor((width - 2 * SIDE_PADDING) / CELL_SIZE));

export function buildEmojiEntries(columns: number, frequent: readonly string[]): EmojiEntry[] {
  const available = frequent.filter((emoji) => PANEL_EMOJIS.has(emoji)).slice(0, MAX_FREQUENT_ROWS * columns);
  return [
    ...buildSection('frequent', 'Часто используемые', available, columns),
    ...EMOJI_CATEGORIES.flatMap(({ id, label, emojis }) =>
      buildSection(
        id,
        HEADINGS[id] ?? label,
        emojis.map(({ emoji }) => emoji),
        columns,
      ),
    ),
  ];
}

export function buildEmojiSearchEntries(columns: number, query: string): EmojiEntry[] {
  const matches = new Set(searchEmojis(query).map(({ emoji }) => emoji)); // some are in two categories
  return buildRows(
    'found',
    [...matches].filter((emoji) => PANEL_EMOJIS.has(emoji)),
    columns,
  );
}

function buildSection(id: string, heading: string, emojis: string[], columns: number): EmojiEntry[] {
  return emojis.length > 0 ? [{ key: id, heading }, ...buildRows(id, emojis, columns)] : [];
}

function buildRows(id: string, emojis: string[], columns: number): EmojiEntry[] {
  return Array.from({ length: Math.ceil(emojis.length / columns) }, (_, row) => ({
    key: `${id}-${row}`,
    emojis: emojis.slice(row * columns, (row + 1) * columns),
  }));
}
