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
  /** How the last load failed. Cleared when the next one starts. */
  failures: Readonly<Record<string, LoadFailure>>;
  load(spaceId: string): Promise<void>;
  /** Changes the displayed page immediately. */
  updatePage(spaceId: string, change: (page: SpacePage) => Partial<SpacePage>): void;
  /** Sends a change, and discards loads whose response may not include it yet. */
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
  const invitations = requests.filter(
    (request) => request.spaceId === spaceId && request.status === 'PENDING',
  );
  return { space, name, description, members, invitations };
}

/** If the user has lost access, even a page that is already displayed must be removed. */
const isAccessDenied = (error: unknown) =>
  error instanceof ApiError && (error.status === 403 || error.status === 404);

const isListed = (spaceId: string) => useSpacesStore.getState().spaces.some(({ id }) => id === spaceId);

interface RequestState {
  lastLoadId: number;
  isLoading: boolean;
  runningChanges: number;
  /** A load was discarded because of a change and has to run again. */
  isLoadDue: boolean;
}

const omitKey = <T>(record: Readonly<Record<string, T>>, key: string) => {
  if (!(key in record)) return record;
  const { [key]: _, ...others } = record;
  return others;
};

/** How many screens show each space: its lists open on top of its page. */
const viewerCounts = new Map<string, number>();

const initialize: StateCreator<SpacePagesState> = (set, get) => {
  const requests = new Map<string, RequestState>();
  const getRequestState = (spaceId: string): RequestState => {
    const state = requests.get(spaceId) ?? {
      lastLoadId: 0,
      isLoading: false,
      runningChanges: 0,
      isLoadDue: false,
    };
    requests.set(spaceId, state);
    return state;
  };

  return {
    pages: {},
    failures: {},

    async load(spaceId) {
      if (!viewerCounts.has(spaceId)) return;
      const requestState = getRequestState(spaceId);
      if (requestState.runningChanges > 0) {
        requestState.isLoadDue = true;
        return;
      }
      const loadId = ++requestState.lastLoadId;
      const isCurrent = () => loadId === requestState.lastLoadId && viewerCounts.has(spaceId);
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
      if (loadId === requestState.lastLoadId) requestState.isLoading = false;
    },

    updatePage(spaceId, change) {
      const page = get().pages[spaceId];
      if (page) set(({ pages }) => ({ pages: { ...pages, [spaceId]: { ...page, ...change(page) } } }));
    },

    async change(spaceId, send) {
      const requestState = getRequestState(spaceId);
      requestState.runningChanges += 1;
      if (requestState.isLoading) {
        requestState.lastLoadId += 1; // discards the response of the running load
        requestState.isLoading = false;
        requestState.isLoadDue = true;
      }
      try {
        return await send();
      } finally {
        requestState.runningChanges -= 1;
        if (requestState.runningChanges === 0 && requestState.isLoadDue) {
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
    for (const spaceId of viewerCounts.keys()) void getState().load(spaceId);
  },
});

function removeStalePages() {
  const { pages, forget } = useSpacePagesStore.getState();
  for (const spaceId of Object.keys(pages)) {
    if (!isListed(spaceId) && !viewerCounts.has(spaceId)) forget(spaceId);
  }
}
useSpacesStore.subscribe(removeStalePages);

/** Keeps a space loaded until the last of its screens has closed. */
export function retainSpacePage(spaceId: string): () => void {
  viewerCounts.set(spaceId, (viewerCounts.get(spaceId) ?? 0) + 1);
  return () => {
    const remaining = viewerCounts.get(spaceId)! - 1;
    if (remaining > 0) viewerCounts.set(spaceId, remaining);
    else viewerCounts.delete(spaceId);
    removeStalePages();
  };
}
