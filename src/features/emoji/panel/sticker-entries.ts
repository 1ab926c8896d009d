import { stickerToLink } from '@/api/stickers-api';
import type { StickerLink } from '@/model/contents/sticker';
import type { StickerPack } from '@/model/types/stickers';

export const COLUMNS = 5;
export const SKELETON_ROWS = 3;
/** Beside the tile that makes a sticker, and in the row below it. */
const RECENT_ROWS = [4, 5];

/** A line of the sticker list. Those with a `section` tell where the reader is. */
export type StickerListEntry = { key: string; section?: string } & (
  | { kind: 'header'; title: string; clearable?: boolean }
  | { kind: 'row'; stickers: StickerLink[]; create?: boolean }
  | { kind: 'label'; text: string }
  | { kind: 'spinner' }
  | { kind: 'skeleton' }
  | { kind: 'text'; text: string; opensPacks?: boolean }
);

const HEIGHTS = { header: 38, label: 34, spinner: 56, text: 56 };

/** Known beforehand, so that the list can jump to any section. */
export function entryHeight({ kind }: StickerListEntry, cell: number): number {
  if (kind === 'row') return cell;
  return kind === 'skeleton' ? SKELETON_ROWS * cell : HEIGHTS[kind];
}

interface Browsed {
  recent: StickerLink[];
  packs: StickerPack[];
  loaded: boolean;
  unavailable: boolean;
}

export function browsedStickers({ recent, packs, loaded, unavailable }: Browsed): StickerListEntry[] {
  const entries: StickerListEntry[] = [
    { kind: 'header', key: 'recent', section: 'recent', title: 'Недавние', clearable: recent.length > 0 },
  ];
  let shown = 0;
  for (const room of RECENT_ROWS) {
    const stickers = recent.slice(shown, shown + room);
    const create = shown === 0;
    if (create || stickers.length > 0) {
      entries.push({ kind: 'row', key: `recent-${shown}`, section: 'recent', stickers, create });
    }
    shown += room;
  }
  for (const { id, title, stickers } of packs) {
    entries.push({ kind: 'header', key: id, section: id, title });
    if (stickers.length > 0) entries.push(...rows(id, id, stickers.map(stickerToLink)));
    else entries.push({ kind: 'text', key: `${id}-empty`, section: id, text: 'В наборе пока нет стикеров' });
  }
  if (!loaded) entries.push({ kind: 'skeleton', key: 'skeleton' });
  else if (packs.length === 0 && !unavailable) {
    const text = 'Наборов пока нет — нажмите ⚙, чтобы добавить';
    entries.push({ kind: 'text', key: 'no-packs', text, opensPacks: true });
  }
  return entries;
}

export interface FoundStickers {
  /** From the sticker service, and from the GIF service. */
  own: StickerLink[];
  gifs: StickerLink[];
}

export function foundStickers({ own, gifs }: FoundStickers, isSearching: boolean): StickerListEntry[] {
  const entries: StickerListEntry[] = [];
  if (isSearching) entries.push({ kind: 'spinner', key: 'spinner' });
  if (own.length > 0) {
    entries.push({ kind: 'label', key: 'own', text: 'Результаты поиска' }, ...rows('own', 'search', own));
  }
  if (gifs.length > 0) {
    entries.push(
      { kind: 'label', key: 'gifs', text: 'Результаты глобального поиска' },
      ...rows('gifs', 'search', gifs),
    );
  }
  if (entries.length === 0) entries.push({ kind: 'text', key: 'none', text: 'Ничего не нашли' });
  return entries;
}

function rows(key: string, section: string, stickers: StickerLink[]): StickerListEntry[] {
  return Array.from({ length: Math.ceil(stickers.length / COLUMNS) }, (_, row) => ({
    kind: 'row',
    key: `${key}-row-${row}`,
    section,
    stickers: stickers.slice(row * COLUMNS, (row + 1) * COLUMNS),
  }));
}
