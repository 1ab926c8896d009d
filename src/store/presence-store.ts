import { createAccountStore } from '@/core/account-store';
import { serverNow, useMinute } from '@/core/clock';
import type { PresenceStatus, ReadinessReason } from '@/model/types/people';
import { onChannelEvent, onServerEvent } from '@/session/server-events';
import { usePresenceGapStore } from './presence-gap-store';

interface ToldPresence extends PresenceStatus {
  /** By the server's clock, when the channel told that he comes or goes. */
  toldAt: number;
}

interface PresenceState {
  statusByUserId: Record<string, ToldPresence>;
  /** Whether the real-time channel is connected. */
  isSocketConnected: boolean;
  setSocketConnected(isSocketConnected: boolean): void;
  setSnapshot(onlineUserIds: string[]): void;
  markOnline(userId: string): void;
  markOffline(userId: string, lastSeenAt: string | null, lastSeenApprox?: string | null): void;
}

const ONLINE: PresenceStatus = { isOnline: true, lastSeenAt: null };
/** Somebody who left while we were not connected: nobody told us when. */
const LEFT_UNSEEN: PresenceStatus = { isOnline: false, lastSeenAt: null, lastSeenApprox: 'recently' };
const BOT: PresenceStatus = { isOnline: true, lastSeenAt: null, lastSeenApprox: null };

/** There is one channel for the real chats and the made-up ones. */
let isChannelConnected = false;

export const usePresenceStore = createAccountStore<PresenceState>((set) => {
  const setStatus = (userId: string, status: PresenceStatus) =>
    set((state) => ({
      statusByUserId: { ...state.statusByUserId, [userId]: { ...status, toldAt: serverNow() } },
    }));

  return {
    statusByUserId: {},
    isSocketConnected: isChannelConnected,

    setSocketConnected: (isSocketConnected) => {
      isChannelConnected = isSocketConnected;
      set((state) => (state.isSocketConnected === isSocketConnected ? state : { isSocketConnected }));
    },

    setSnapshot: (onlineUserIds) =>
      set((state) => {
        const statusByUserId = { ...state.statusByUserId };
        for (const [userId, status] of Object.entries(statusByUserId)) {
          if (status.isOnline) statusByUserId[userId] = { ...LEFT_UNSEEN, toldAt: status.toldAt };
        }
        const toldAt = serverNow();
        for (const userId of onlineUserIds) statusByUserId[userId] = { ...ONLINE, toldAt };
        return { statusByUserId };
      }),

    markOnline: (userId) => setStatus(userId, ONLINE),
    markOffline: (userId, lastSeenAt, lastSeenApprox = null) =>
      setStatus(userId, { isOnline: false, lastSeenAt, lastSeenApprox }),
  };
});

/** A person as summaries, contacts and member lists carry him. */
export interface PersonPresence {
  id: string;
  isBot?: boolean;
  isOnline?: boolean;
  lastSeenAt?: string | null;
  lastSeenApprox?: string | null;
  readinessReason?: ReadinessReason;
}

/** Nobody tells of a visit that ends while we are not connected; a record fetched later does. */
const tellsLaterVisit = ({ isOnline, lastSeenAt }: PersonPresence, known: ToldPresence) =>
  !isOnline && !known.isOnline && Date.parse(lastSeenAt ?? '') > known.toldAt;

/** What is known of the person now; the record's own fields only until the channel has told more. */
export function presenceOf(
  person: PersonPresence,
  known: ToldPresence | undefined,
  /** Since when nobody tells who comes and goes; null while somebody does. */
  gapSince: number | null,
): PresenceStatus {
  if (person.isBot) return BOT;
  // Whoever deletes his account was there a moment ago.
  const isTold = known && person.readinessReason !== 'DELETED' && !tellsLaterVisit(person, known);
  const { isOnline = false, lastSeenAt = null, lastSeenApprox = null } = isTold ? known : person;
  if (!isOnline || gapSince === null) return { isOnline, lastSeenAt, lastSeenApprox };
  // He was there then; nobody can know whether he still is.
  const toldLast = gapSince ? new Date(gapSince).toISOString() : null;
  return { isOnline: false, lastSeenAt: lastSeenAt ?? toldLast, lastSeenApprox };
}

/** Another object each minute: its texts say how long ago he was there. */
export function usePresenceFor(person: PersonPresence): PresenceStatus & { minute: number } {
  const known = usePresenceStore((state) => state.statusByUserId[person.id]);
  const gapSince = usePresenceGapStore((state) => state.since);
  const minute = useMinute();
  return { ...presenceOf(person, known, gapSince), minute };
}

export function useOnlineCount(people: readonly PersonPresence[]): number {
  const gapSince = usePresenceGapStore((state) => state.since);
  return usePresenceStore(
    ({ statusByUserId }) =>
      people.filter((person) => presenceOf(person, statusByUserId[person.id], gapSince).isOnline).length,
  );
}

const presence = usePresenceStore.getState;
onServerEvent('presence.snapshot', (event) => presence().setSnapshot(event.onlineUserIds));
onServerEvent('presence.online', (event) => presence().markOnline(event.userId));
onServerEvent('presence.offline', (event) =>
  presence().markOffline(event.userId, event.lastSeenAt, event.lastSeenApprox),
);
onChannelEvent('connected', () => presence().setSocketConnected(true));
onChannelEvent('interrupted', () => presence().setSocketConnected(false));
onChannelEvent('closed', () => presence().setSocketConnected(false));
