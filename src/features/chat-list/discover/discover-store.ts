import { listOpenGroups } from '@/api/conversations-api';
import { getSuggestedBots } from '@/api/users-api';
import { createAccountStore } from '@/core/account-store';
import { loadOpenGroups, type OpenGroup, toOpenGroups } from '@/features/groups/joining/open-groups';
import { parseChatCard } from '@/model/parsers/chats';
import { listOr } from '@/model/parsers/parser';
import type { ConversationCard } from '@/model/types/chats';
import type { UserSummary } from '@/model/types/people';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import { SecureVaultKeys } from '@/session/secure-vault';
import { useSpacesStore } from '@/store/spaces-store';
import { readThemePref, writeThemePref } from '@/store/theme-store';
import { isOver } from '@/tools/is-over';
import { readSpaceData, refreshSpaceData } from '../search/space-data-cache';

const CACHE_TTL_MS = 30 * 60_000;
const HIDE_DURATION_MS = 4 * 60 * 60_000;
const MAX_BOTS = 30;
/** The first items of each load count as offered and come last in the next one. */
const OFFERED_PER_LOAD = 6;
const PAGE_SIZE = 5;

export type DiscoverItem =
  { kind: 'group'; id: string; group: OpenGroup } | { kind: 'bot'; id: string; bot: UserSummary };

interface DiscoverState {
  items: DiscoverItem[];
  isLoaded: boolean;
  /** Groups of the active space, unless it is the global one. */
  spaceGroups: { spaceId: string; groups: OpenGroup[] } | null;
  visibleCount: number;
  isHidden: boolean;
  load(): Promise<void>;
  loadSpaceGroups(spaceId: string): Promise<void>;
  showMore(): void;
  /** Hides the section for a few hours. Its content stays until `finishHiding`, so that it can collapse. */
  hide(): void;
  finishHiding(): void;
}

function readHiddenUntil(): number {
  const time = Number(readThemePref(SecureVaultKeys.discoverFooterHiddenUntil));
  return Number.isFinite(time) && time > 0 ? time : 0;
}

function writeHiddenUntil(time: number) {
  writeThemePref(SecureVaultKeys.discoverTeaserHiddenUntil, String(time));
  writeThemePref(SecureVaultKeys.discoverFooterHiddenUntil, String(time));
}

function shuffle<Item>(items: readonly Item[]): Item[] {
  const rest = [...items];
  const result: Item[] = [];
  while (rest.length > 0) result.push(...rest.splice(Math.floor(Math.random() * rest.length), 1));
  return result;
}

async function loadGroups(): Promise<DiscoverItem[]> {
  const groups = await loadOpenGroups(LEGACY_SPACE_ID);
  return groups.filter(({ isOpen }) => isOpen).map((group) => ({ kind: 'group', id: group.id, group }));
}

const loadBots = async (): Promise<DiscoverItem[]> =>
  (await getSuggestedBots(MAX_BOTS)).map((bot) => ({ kind: 'bot', id: bot.id, bot }));

/** Suggested groups, channels and bots. */
export const useDiscoverStore = createAccountStore<DiscoverState>((set, get) => {
  let hiddenUntil = readHiddenUntil();
  const isStillHidden = () => {
    const hiddenSince = hiddenUntil - HIDE_DURATION_MS;
    return !isOver(hiddenSince, HIDE_DURATION_MS);
  };
  let loadedAt = 0;
  let isLoading = false;
  const offeredIds = new Set<string>();

  /** Sorts items that were not offered before to the front. */
  const sortNewFirst = (items: DiscoverItem[]): DiscoverItem[] => {
    if (items.every(({ id }) => offeredIds.has(id))) offeredIds.clear();
    const shuffled = shuffle(items);
    const ordered = [
      ...shuffled.filter(({ id }) => !offeredIds.has(id)),
      ...shuffled.filter(({ id }) => offeredIds.has(id)),
    ];
    for (const { id } of ordered.slice(0, OFFERED_PER_LOAD)) offeredIds.add(id);
    return ordered;
  };

  return {
    items: [],
    isLoaded: false,
    spaceGroups: null,
    visibleCount: PAGE_SIZE,
    isHidden: isStillHidden(),

    async load() {
      // Finishes what was interrupted if the user left the screen while the section was collapsing.
      if (isStillHidden()) return get().finishHiding();
      if (isLoading) return;
      if (hiddenUntil > 0) {
        hiddenUntil = 0;
        writeHiddenUntil(0);
        set({ isHidden: false, items: [], isLoaded: false });
      }
      if (get().items.length > 0 && !isOver(loadedAt, CACHE_TTL_MS)) return;
      isLoading = true;
      // If one source fails, only the other one's items are suggested.
      const lists = await Promise.all([loadGroups().catch(() => []), loadBots().catch(() => [])]);
      isLoading = false;
      loadedAt = Date.now();
      set({ items: sortNewFirst(lists.flat()), isLoaded: true, visibleCount: PAGE_SIZE });
    },

    async loadSpaceGroups(spaceId) {
      if (spaceId === LEGACY_SPACE_ID || get().isHidden) return; // global groups are already among the items
      const key = `openGroups:${spaceId}`;
      const showIfActive = async (cards: ConversationCard[]) => {
        const groups = await toOpenGroups(cards, spaceId);
        if (useSpacesStore.getState().activeSpaceId === spaceId) set({ spaceGroups: { spaceId, groups } });
      };
      if (get().spaceGroups?.spaceId !== spaceId) {
        const cached = listOr(null, parseChatCard)(await readSpaceData(key));
        if (cached) await showIfActive(cached);
      }
      await showIfActive(await refreshSpaceData(key, () => listOpenGroups(spaceId)));
    },

    showMore: () => set(({ visibleCount }) => ({ visibleCount: visibleCount + PAGE_SIZE })),

    hide() {
      hiddenUntil = Date.now() + HIDE_DURATION_MS;
      writeHiddenUntil(hiddenUntil);
    },

    finishHiding: () => set({ isHidden: true }),
  };
});
