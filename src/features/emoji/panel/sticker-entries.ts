import { stickerToLink } from '@/api/stickers-api';
import type { StickerLink } from '@/model/contents/sticker';
import type { StickerPack } from '@/model/types/stickers';
import { LOADING_FAILED, type QueryStatus, SEARCH_FAILED } from '@/ui/query-status';

/** Left and right padding of the list. */
export const SIDE_PADDING = 6;
const MIN_COLUMNS = 5;
/** Wide windows get more columns instead of larger stickers. */
const MAX_CELL_SIZE = 110;
const MAX_RECENT_STICKERS = 9;
export const SKELETON_ROWS = 3;

export interface StickerGrid {
  columns: number;
  /** Side length of a cell. */
  cell: number;
}

export function stickerGrid(listWidth: number): StickerGrid {
  const width = listWidth - 2 * SIDE_PADDING;
  const columns = Math.max(MIN_COLUMNS, Math.ceil(width / MAX_CELL_SIZE));
  return { columns, cell: Math.floor(width / columns) };
}

/** An entry of the sticker list. `section` is reported when the entry scrolls to the top. */
export type StickerListEntry = { key: string; section?: string } & (
  | { kind: 'header'; title: string; clearable?: boolean }
  | { kind: 'row'; stickers: StickerLink[]; create?: boolean }
  | { kind: 'label'; text: string }
  | { kind: 'spinner' }
  | { kind: 'skeleton' }
  | { kind: 'text'; text: string; opensPackSettings?: boolean }
);

const HEIGHTS = { header: 38, label: 34, spinner: 56, text: 56 };

/** Known in advance, so that the list can jump to any section. */
export function entryHeight({ kind }: StickerListEntry, cell: number): number {
  if (kind === 'row') return cell;
  return kind === 'skeleton' ? SKELETON_ROWS * cell : HEIGHTS[kind];
}

interface PanelContent {
  columns: number;
  recent: StickerLink[];
  packs: StickerPack[];
  loaded: boolean;
  unavailable: boolean;
  hasFailed?: boolean;
}

export function buildStickerEntries(content: PanelContent): StickerListEntry[] {
  const { columns, recent, packs, loaded, unavailable, hasFailed } = content;
  const entries: StickerListEntry[] = [
    { kind: 'header', key: 'recent', section: 'recent', title: 'Недавние', clearable: recent.length > 0 },
  ];
  // The first row starts with the tile for creating a sticker.
  const firstRow = recent.slice(0, Math.min(columns - 1, MAX_RECENT_STICKERS));
  entries.push(
    { kind: 'row', key: 'create', section: 'recent', stickers: firstRow, create: true },
    ...buildRows('recent', 'recent', recent.slice(firstRow.length, MAX_RECENT_STICKERS), columns),
  );
  for (const { id, title, stickers } of packs) {
    entries.push({ kind: 'header', key: id, section: id, title });
    if (stickers.length > 0) entries.push(...buildRows(id, id, stickers.map(stickerToLink), columns));
    else entries.push({ kind: 'text', key: `${id}-empty`, section: id, text: 'В наборе пока нет стикеров' });
  }
  if (!loaded) entries.push({ kind: 'skeleton', key: 'skeleton' });
  else if (packs.length === 0 && hasFailed) {
    entries.push({ kind: 'text', key: 'unknown-packs', text: LOADING_FAILED });
  } else if (packs.length === 0 && !unavailable) {
    const text = 'Наборов пока нет — нажмите ⚙, чтобы добавить';
    entries.push({ kind: 'text', key: 'no-packs', text, opensPackSettings: true });
  }
  return entries;
}

export interface StickerSearchResults {
  stickers: StickerLink[];
  /** From the GIF service. */
  gifs: StickerLink[];
}

export function buildStickerSearchEntries(
  { stickers, gifs }: StickerSearchResults,
  status: QueryStatus,
  columns: number,
) {
  const entries: StickerListEntry[] = [];
  if (status === 'loading') entries.push({ kind: 'spinner', key: 'spinner' });
  if (stickers.length > 0) {
    entries.push(
      { kind: 'label', key: 'stickers', text: 'Результаты поиска' },
      ...buildRows('stickers', 'search', stickers, columns),
    );
  }
  if (gifs.length > 0) {
    entries.push(
      { kind: 'label', key: 'gifs', text: 'Результаты глобального поиска' },
      ...buildRows('gifs', 'search', gifs, columns),
    );
  }
  const emptyText = status === 'error' ? SEARCH_FAILED : 'Ничего не нашли';
  if (entries.length === 0) entries.push({ kind: 'text', key: 'none', text: emptyText });
  return entries;
}

function buildRows(
  key: string,
  section: string,
  stickers: StickerLink[],
  columns: number,
): StickerListEntry[] {
  return Array.from({ length: Math.ceil(stickers.length / columns) }, (_, row) => ({
    kind: 'row',
    key: `${key}-row-${row}`,
    section,
    stickers: stickers.slice(row * columns, (row + 1) * columns),
  }));
}
