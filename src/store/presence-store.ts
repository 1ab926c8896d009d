import { createAccountStore } from '@/core/account-store';
import { serverNow, useMinute } from '@/core/clock';
import type { PresenceStatus, ReadinessReason } from '@/model/types/people';
import { onChannelEvent, onServerEvent } from '@/session/server-events';
import { usePresenceGapStore } from './presence-gap-store';

interface ReportedPresence extends PresenceStatus {
  /** When the channel reported this status, by the server's clock. */
  reportedAt: number;
}

interface PresenceState {
  statusByUserId: Record<string, ReportedPresence>;
  isSocketConnected: boolean;
  setSocketConnected(isSocketConnected: boolean): void;
  setSnapshot(onlineUserIds: string[]): void;
  markOnline(userId: string): void;
  markOffline(userId: string, lastSeenAt: string | null, lastSeenApprox?: string | null): void;
}

const ONLINE: PresenceStatus = { isOnline: true, lastSeenAt: null };
/** For a user who left at an unknown time, while this device was disconnected. */
const LAST_SEEN_UNKNOWN: PresenceStatus = { isOnline: false, lastSeenAt: null, lastSeenApprox: 'recently' };
const BOT: PresenceStatus = { isOnline: true, lastSeenAt: null, lastSeenApprox: null };

/** The real and the decoy chats share one channel. */
let isChannelConnected = false;

export const usePresenceStore = createAccountStore<PresenceState>((set) => {
  const setStatus = (userId: string, status: PresenceStatus) =>
    set((state) => ({
      statusByUserId: { ...state.statusByUserId, [userId]: { ...status, reportedAt: serverNow() } },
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
          if (status.isOnline)
            statusByUserId[userId] = { ...LAST_SEEN_UNKNOWN, reportedAt: status.reportedAt };
        }
        const reportedAt = serverNow();
        for (const userId of onlineUserIds) statusByUserId[userId] = { ...ONLINE, reportedAt };
        return { statusByUserId };
      }),

    markOnline: (userId) => setStatus(userId, ONLINE),
    markOffline: (userId, lastSeenAt, lastSeenApprox = null) =>
      setStatus(userId, { isOnline: false, lastSeenAt, lastSeenApprox }),
  };
});

/** A user as in summaries, contacts and member lists. */
export interface PersonPresence {
  id: string;
  isBot?: boolean;
  isOnline?: boolean;
  lastSeenAt?: string | null;
  lastSeenApprox?: string | null;
  readinessReason?: ReadinessReason;
}

/** Visits that end while this device is offline are not reported, but a record fetched later has them. */
const hasLaterVisit = ({ isOnline, lastSeenAt }: PersonPresence, reported: ReportedPresence) =>
  !isOnline && !reported.isOnline && Date.parse(lastSeenAt ?? '') > reported.reportedAt;

/** Returns what is known of the user now. The record's own fields apply until the channel reports more. */
export function presenceOf(
  person: PersonPresence,
  reported: ReportedPresence | undefined,
  /** Since when presence is no longer reported; null while it is, 0 if it never was. */
  gapSince: number | null,
): PresenceStatus {
  if (person.isBot) return BOT;
  // The last report of a user who has deleted their account may still say that they are online.
  const isDeleted = person.readinessReason === 'DELETED';
  const usesReported = reported && !isDeleted && !hasLaterVisit(person, reported);
  const { isOnline = false, lastSeenAt = null, lastSeenApprox = null } = usesReported ? reported : person;
  if (!isOnline || gapSince === null) return { isOnline, lastSeenAt, lastSeenApprox };
  // The user was online when the reports stopped; whether they still are is unknown.
  const gapStart = gapSince ? new Date(gapSince).toISOString() : null;
  return { isOnline: false, lastSeenAt: lastSeenAt ?? gapStart, lastSeenApprox };
}

/** Returns a new object every minute, as its texts say how long ago the user was online. */
export function usePresenceFor(person: PersonPresence): PresenceStatus & { minute: number } {
  const reported = usePresenceStore((state) => state.statusByUserId[person.id]);
  const gapSince = usePresenceGapStore((state) => state.since);
  const presence = presenceOf(person, reported, gapSince);
  const minute = useMinute(presence.lastSeenAt);
  return { ...presence, minute };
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
