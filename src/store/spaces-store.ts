import type { StateCreator } from 'zustand';
import { createSpace, getSpaces, reorderSpaces, updateMySpaceDisplayName } from '@/api/spaces-api';
import { createAccountStore } from '@/core/account-store';
import { rejectIfAccountChanged } from '@/core/current-account';
import { debouncePerAccount } from '@/core/debounce';
import { decryptSpaceDescription, decryptSpaceName } from '@/crypto/metadata';
import { LEGACY_SPACE_ID, type Space } from '@/model/types/spaces';
import { setSpaceEventHandlers } from '@/session/realtime-events';
import { onBackOnline } from '@/session/server-events';
import { deleteLocalSpacesNotIn, listLocalSpaces, upsertLocalSpaces } from '@/storage/spaces';
import { getSavedActiveSpaceId, saveActiveSpaceId } from '@/storage/ui-state';
import { createDevLogger } from '@/tools/dev-logger';
import { createStaleResponseGuard } from '@/tools/stale-response-guard';
import { useAuthStore } from './auth-store';
import { isWithheldSpace, removeRevealedSpaces } from './revealed-spaces';

const log = createDevLogger('spaces-store');

export const GLOBAL_SPACE_LABEL = 'Глобальное пространство';
const UNNAMED_SPACE_LABEL = 'Пространство';

interface SpacesState {
  /** In the user's order. */
  spaces: Space[];
  /** Display names by space ID. */
  spaceNames: Record<string, string>;
  /** The space whose chats the chat list shows. */
  activeSpaceId: string;
  isLoaded: boolean;
  loadLocalFirst(): Promise<void>;
  /** Returns whether the list now matches the server. */
  refresh(): Promise<boolean>;
  createSpace(name: string, avatarRef?: string | null): Promise<Space>;
  /** Changes the user's own name within the space. */
  updateSpaceDisplayName(spaceId: string, displayName: string): Promise<void>;
  setActiveSpace(spaceId: string): void;
  /** Applied immediately. If the server refuses, the previous order is restored and this rejects. */
  reorder(spaceIds: string[]): Promise<void>;
}

/** Returns the space to open when the requested one is not available. */
export function resolveFallbackSpaceId(spaces: Pick<Space, 'id'>[]): string {
  if (spaces.some(({ id }) => id === LEGACY_SPACE_ID)) return LEGACY_SPACE_ID;
  return spaces[0]?.id ?? LEGACY_SPACE_ID;
}

export async function resolveSpaceDisplayName(
  space: Pick<Space, 'id' | 'isLegacy' | 'nameCiphertext'>,
): Promise<string> {
  if (space.isLegacy) return GLOBAL_SPACE_LABEL;
  const name = space.nameCiphertext ? await decryptSpaceName(space.id, space.nameCiphertext) : null;
  return name?.trim() || UNNAMED_SPACE_LABEL;
}

export async function resolveSpaceDescription(
  space: Pick<Space, 'id' | 'descriptionCiphertext'>,
): Promise<string | null> {
  if (!space.descriptionCiphertext) return null;
  return (await decryptSpaceDescription(space.id, space.descriptionCiphertext))?.trim() || null;
}

async function fetchSpaces() {
  const spaces = (await getSpaces()).filter(({ id }) => !isWithheldSpace(id));
  const names = await rejectIfAccountChanged(
    Promise.all(spaces.map(async (space) => [space.id, await resolveSpaceDisplayName(space)])),
  );
  return { spaces, spaceNames: Object.fromEntries(names) as Record<string, string> };
}

/** Spaces missing from the order, like the global space, come first. */
const sortSpaces = (spaces: Space[], ids: readonly string[]): Space[] =>
  [...spaces].sort((a, b) => ids.indexOf(a.id) - ids.indexOf(b.id));

const initialize: StateCreator<SpacesState> = (set, get) => {
  /** The order that is being saved. Lists loaded in the meantime do not undo it. */
  let pendingOrder: readonly string[] | null = null;

  function show(spaces: Space[], spaceNames: Record<string, string>) {
    const { activeSpaceId } = get();
    const isActiveSpaceListed = spaces.some(({ id }) => id === activeSpaceId);
    set({
      spaces: pendingOrder ? sortSpaces(spaces, pendingOrder) : spaces,
      spaceNames,
      activeSpaceId: isActiveSpaceListed ? activeSpaceId : resolveFallbackSpaceId(spaces),
      isLoaded: true,
    });
  }

  const responseGuard = createStaleResponseGuard();

  async function restoreActiveSpace() {
    const { isLoaded, activeSpaceId: initialSpaceId } = get();
    if (isLoaded) return;
    const activeSpaceId = await getSavedActiveSpaceId();
    // The user may have chosen another one in the meantime.
    if (activeSpaceId && get().activeSpaceId === initialSpaceId) set({ activeSpaceId });
  }

  return {
    spaces: [],
    spaceNames: {},
    activeSpaceId: LEGACY_SPACE_ID,
    isLoaded: false,

    async loadLocalFirst() {
      try {
        await rejectIfAccountChanged(removeRevealedSpaces());
        const [stored] = await rejectIfAccountChanged(Promise.all([listLocalSpaces(), restoreActiveSpace()]));
        if (stored.length === 0) return;
        const names = stored.flatMap(({ id, decryptedName }) => (decryptedName ? [[id, decryptedName]] : []));
        const spaces = stored.map(({ sortOrder: _, decryptedName: __, ...space }) => space);
        show(spaces, Object.fromEntries(names));
      } catch (error) {
        log('loadLocalFirst failed', { error });
      }
    },

    async refresh() {
      if (useAuthStore.getState().status !== 'authenticated') return false;
      try {
        await restoreActiveSpace();
        await responseGuard.request(fetchSpaces, async ({ spaces, spaceNames }) => {
          show(spaces, spaceNames);
          await upsertLocalSpaces(spaces, spaceNames);
          await deleteLocalSpacesNotIn(spaces.map(({ id }) => id));
        });
        return true;
      } catch (error) {
        log('refresh failed', { error });
      }
      if (!get().isLoaded) set({ isLoaded: true });
      return false;
    },

    async createSpace(name, avatarRef) {
      const space = await createSpace(name, avatarRef);
      await get().refresh();
      return space;
    },

    async updateSpaceDisplayName(spaceId, displayName) {
      await updateMySpaceDisplayName(spaceId, displayName.trim());
      await get().refresh();
    },

    setActiveSpace(spaceId) {
      if (get().activeSpaceId !== spaceId) set({ activeSpaceId: spaceId });
      // A failure only affects the next start.
      saveActiveSpaceId(spaceId).catch((error) => log('active space not saved', { error }));
    },

    async reorder(spaceIds) {
      const isSaving = pendingOrder !== null;
      const previousOrder = get().spaces.map(({ id }) => id);
      const applyOrder = (order: readonly string[]) =>
        set(({ spaces }) => ({ spaces: sortSpaces(spaces, order) }));
      pendingOrder = spaceIds;
      applyOrder(spaceIds);
      if (isSaving) return; // the latest order is sent after the current one
      try {
        let sentOrder: readonly string[] | null = null;
        while (sentOrder !== pendingOrder) {
          sentOrder = pendingOrder;
          await reorderSpaces([...sentOrder]);
          responseGuard.invalidate();
          await get().refresh();
        }
        pendingOrder = null;
      } catch (error) {
        pendingOrder = null;
        applyOrder(previousOrder);
        void get().refresh(); // an earlier order may have been saved
        throw error;
      }
    },
  };
};

export const useSpacesStore = createAccountStore(initialize, {
  async load({ getState }) {
    await getState().loadLocalFirst();
    await getState().refresh();
  },
});

/**
 * When a missing name is requested again: the user's other device creates a space before it sends the name,
 * and not every server reports the name.
 */
const NAME_RETRY_DELAYS_MS = [1000, 3000, 10_000];

// A space may have been created while disconnected.
onBackOnline(() => useSpacesStore.getState().refresh());

/** Debounced, because the server reports each reordering as a new space, too. */
const refreshSpaces = debouncePerAccount(() => {
  void useSpacesStore.getState().refresh();
  for (const delay of NAME_RETRY_DELAYS_MS) {
    setTimeout(() => {
      const { spaces, spaceNames, refresh } = useSpacesStore.getState();
      if (spaces.some(({ id }) => spaceNames[id] === UNNAMED_SPACE_LABEL)) void refresh();
    }, delay);
  }
});

setSpaceEventHandlers({ onSpaceAdded: refreshSpaces, onSpaceChanged: refreshSpaces });
