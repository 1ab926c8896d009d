import type { StateCreator } from 'zustand';
import { listMySpaceJoinRequests } from '@/api/space-invites-api';
import { getSpace, getSpaceMembers } from '@/api/spaces-api';
import { createAccountStore } from '@/core/account-store';
import { forThisAccount, refuseDecoy } from '@/core/this-account';
import type { Space, SpaceJoinRequest, SpaceMember } from '@/model/types/spaces';
import { ApiError } from '@/session/api-client';
import { useConnectionStore } from '@/store/connection-store';
import { resolveSpaceDescription, resolveSpaceDisplayName } from '@/store/spaces-store';

export interface SpacePage {
  space: Space;
  name: string;
  description: string | null;
  members: SpaceMember[];
  /** Sent by the user and not answered yet. */
  invitations: SpaceJoinRequest[];
}

/** `refused`: the space is not there for this person, whatever the page shows already. */
type LoadFailure = 'refused' | 'failed' | 'offline';

interface SpacePagesState {
  pages: Readonly<Record<string, SpacePage>>;
  failures: Readonly<Record<string, LoadFailure>>;
  load(spaceId: string): Promise<void>;
  /** Shows something else at once. */
  put(spaceId: string, change: (page: SpacePage) => Partial<SpacePage>): void;
  /** Sends a change; no answer that may be older than it is shown. */
  change<T>(spaceId: string, send: () => Promise<T>): Promise<T>;
  forget(spaceId: string): void;
}

async function fetchPage(spaceId: string): Promise<SpacePage> {
  refuseDecoy();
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

function failureOf(error: unknown): LoadFailure {
  if (error instanceof ApiError && (error.status === 403 || error.status === 404)) return 'refused';
  return useConnectionStore.getState().isOnline ? 'failed' : 'offline';
}

interface Traffic {
  lastLoad: number;
  isLoading: boolean;
  changes: number;
  /** A load that gave way to a change. */
  isLoadDue: boolean;
}

const without = <T>(record: Readonly<Record<string, T>>, key: string) => {
  const { [key]: _, ...others } = record;
  return others;
};

const initialize: StateCreator<SpacePagesState> = (set, get) => {
  const traffic = new Map<string, Traffic>();
  const trafficOf = (spaceId: string): Traffic => {
    const known = traffic.get(spaceId) ?? { lastLoad: 0, isLoading: false, changes: 0, isLoadDue: false };
    traffic.set(spaceId, known);
    return known;
  };

  return {
    pages: {},
    failures: {},

    async load(spaceId) {
      const now = trafficOf(spaceId);
      if (now.changes > 0) {
        now.isLoadDue = true;
        return;
      }
      const load = ++now.lastLoad;
      now.isLoading = true;
      try {
        const page = await forThisAccount(fetchPage(spaceId));
        if (load !== now.lastLoad) return;
        set(({ pages, failures }) => ({
          pages: { ...pages, [spaceId]: page },
          failures: without(failures, spaceId),
        }));
      } catch (error) {
        if (load !== now.lastLoad) return;
        set(({ failures }) => ({ failures: { ...failures, [spaceId]: failureOf(error) } }));
      }
      now.isLoading = false;
    },

    put(spaceId, change) {
      const page = get().pages[spaceId];
      if (page) set(({ pages }) => ({ pages: { ...pages, [spaceId]: { ...page, ...change(page) } } }));
    },

    async change(spaceId, send) {
      const now = trafficOf(spaceId);
      now.changes += 1;
      if (now.isLoading) {
        now.lastLoad += 1;
        now.isLoading = false;
        now.isLoadDue = true;
      }
      try {
        return await send();
      } finally {
        now.changes -= 1;
        if (now.changes === 0 && now.isLoadDue) {
          now.isLoadDue = false;
          void get().load(spaceId);
        }
      }
    },

    forget(spaceId) {
      const now = trafficOf(spaceId);
      now.lastLoad += 1;
      now.isLoading = false;
      now.isLoadDue = false;
      set(({ pages, failures }) => ({
        pages: without(pages, spaceId),
        failures: without(failures, spaceId),
      }));
    },
  };
};

/** How many screens show a space: its lists stand over its page. */
const viewers = new Map<string, number>();

/** What is known of spaces whose pages are open. */
export const useSpacePagesStore = createAccountStore(initialize, {
  load({ getState }) {
    for (const spaceId of viewers.keys()) void getState().load(spaceId);
  },
});

/** Keeps what is loaded of a space until the last of its screens has closed. */
export function viewSpacePage(spaceId: string): () => void {
  viewers.set(spaceId, (viewers.get(spaceId) ?? 0) + 1);
  return () => {
    const left = viewers.get(spaceId)! - 1;
    if (left > 0) {
      viewers.set(spaceId, left);
      return;
    }
    viewers.delete(spaceId);
    useSpacePagesStore.getState().forget(spaceId);
  };
}
