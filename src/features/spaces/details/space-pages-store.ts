import type { StateCreator } from 'zustand';
import { listMySpaceJoinRequests } from '@/api/space-invites-api';
import { getSpace, getSpaceMembers } from '@/api/spaces-api';
import { createAccountStore } from '@/core/account-store';
import { rejectIfAccountChanged } from '@/core/current-account';
import type { Space, SpaceJoinRequest, SpaceMember } from '@/model/types/spaces';
import { ApiError } from '@/session/api-client';
import { useConnectionStore } from '@/store/connection-store';
import { applySpaceVisibilityLocally } from '@/store/conversation-list-store';
import { resolveSpaceDescription, resolveSpaceDisplayName, useSpacesStore } from '@/store/spaces-store';

export interface SpacePage {
  space: Space;
  name: string;
  description: string | null;
  members: SpaceMember[];
  /** Invitations sent by the user and not answered yet. */
  invitations: SpaceJoinRequest[];
}

type LoadFailure = 'failed' | 'offline';

interface SpacePagesState {
  pages: Readonly<Record<string, SpacePage>>;
  /** How the last load failed, while no other one is running. */
  failures: Readonly<Record<string, LoadFailure>>;
  load(spaceId: string): Promise<void>;
  /** Changes the displayed page immediately. */
  updatePage(spaceId: string, change: (page: SpacePage) => Partial<SpacePage>): void;
  /** Sends a change. Responses that may be older than it are not shown. */
  change<T>(spaceId: string, send: () => Promise<T>): Promise<T>;
  forget(spaceId: string): void;
}

async function fetchPage(spaceId: string): Promise<SpacePage> {
  const [space, members, requests] = await Promise.all([
    getSpace(spaceId),
    getSpaceMembers(spaceId),
    listMySpaceJoinRequests().catch(() => []),
  ]);
  const [name, description] = await Promise.all([
    resolveSpaceDisplayName(space),
    resolveSpaceDescription(space),
  ]);
  const invitations = requests.filter((one) => one.spaceId === spaceId && one.status === 'PENDING');
  return { space, name, description, members, invitations };
}

/** The user has no access to the space, whatever the page already shows. */
const isAccessDenied = (error: unknown) =>
  error instanceof ApiError && (error.status === 403 || error.status === 404);

const isListed = (spaceId: string) => useSpacesStore.getState().spaces.some(({ id }) => id === spaceId);

interface RequestState {
  lastLoad: number;
  isLoading: boolean;
  changes: number;
  /** A load was discarded because of a change and has to run again. */
  isLoadDue: boolean;
}

const omitKey = <T>(record: Readonly<Record<string, T>>, key: string) => {
  if (!(key in record)) return record;
  const { [key]: _, ...others } = record;
  return others;
};

/** Number of screens that show a space: its lists are stacked on top of its page. */
const viewers = new Map<string, number>();

const initialize: StateCreator<SpacePagesState> = (set, get) => {
  const requests = new Map<string, RequestState>();
  const getRequestState = (spaceId: string): RequestState => {
    const state = requests.get(spaceId) ?? { lastLoad: 0, isLoading: false, changes: 0, isLoadDue: false };
    requests.set(spaceId, state);
    return state;
  };

  return {
    pages: {},
    failures: {},

    async load(spaceId) {
      if (!viewers.has(spaceId)) return;
      const requestState = getRequestState(spaceId);
      if (requestState.changes > 0) {
        requestState.isLoadDue = true;
        return;
      }
      const loadId = ++requestState.lastLoad;
      const isCurrent = () => loadId === requestState.lastLoad && viewers.has(spaceId);
      requestState.isLoading = true;
      set(({ failures }) => ({ failures: omitKey(failures, spaceId) }));
      try {
        const page = await rejectIfAccountChanged(fetchPage(spaceId));
        if (isCurrent()) set(({ pages }) => ({ pages: { ...pages, [spaceId]: page } }));
      } catch (error) {
        const isInaccessible = isAccessDenied(error);
        // The device is not notified when its user is removed from a space.
        if (isInaccessible && isListed(spaceId)) applySpaceVisibilityLocally().catch(() => {}); // the next sync retries
        const failure = isInaccessible || useConnectionStore.getState().isOnline ? 'failed' : 'offline';
        if (isCurrent()) {
          set(({ pages, failures }) => ({
            pages: isInaccessible ? omitKey(pages, spaceId) : pages,
            failures: { ...failures, [spaceId]: failure },
          }));
        }
      }
      if (loadId === requestState.lastLoad) requestState.isLoading = false;
    },

    updatePage(spaceId, change) {
      const page = get().pages[spaceId];
      if (page) set(({ pages }) => ({ pages: { ...pages, [spaceId]: { ...page, ...change(page) } } }));
    },

    async change(spaceId, send) {
      const requestState = getRequestState(spaceId);
      requestState.changes += 1;
      if (requestState.isLoading) {
        requestState.lastLoad += 1;
        requestState.isLoading = false;
        requestState.isLoadDue = true;
      }
      try {
        return await send();
      } finally {
        requestState.changes -= 1;
        if (requestState.changes === 0 && requestState.isLoadDue) {
          requestState.isLoadDue = false;
          void get().load(spaceId);
        }
      }
    },

    forget(spaceId) {
      set(({ pages }) => ({ pages: omitKey(pages, spaceId) }));
    },
  };
};

/** Data of spaces whose pages were opened, so that they reopen immediately, also offline. */
export const useSpacePagesStore = createAccountStore(initialize, {
  load({ getState }) {
    for (const spaceId of viewers.keys()) void getState().load(spaceId);
  },
});

function removeStalePages() {
  const { pages, forget } = useSpacePagesStore.getState();
  for (const spaceId of Object.keys(pages)) {
    if (!isListed(spaceId) && !viewers.has(spaceId)) forget(spaceId);
  }
}
useSpacesStore.subscribe(removeStalePages);

/** Keeps a space loaded until the last of its screens has closed. */
export function retainSpacePage(spaceId: string): () => void {
  viewers.set(spaceId, (viewers.get(spaceId) ?? 0) + 1);
  return () => {
    const remaining = viewers.get(spaceId)! - 1;
    if (remaining > 0) viewers.set(spaceId, remaining);
    else viewers.delete(spaceId);
    removeStalePages();
  };
}
