/** Online and typing status, sent to the users who may see it. */
import { findAccount } from './accounts.ts';
import type { Core } from './core.ts';
import { perServer } from './memory.ts';

/** A client that reconnects within this time does not appear offline. */
const OFFLINE_GRACE_MS = 1500;

/** Users last reported to others as online. */
const reportedOnline = perServer(() => new Set<string>());

/** Includes users who are just reconnecting. */
export function onlineUserIds(core: Core): ReadonlySet<string> {
  return reportedOnline(core);
}

/** Must be called after anything that may change whether the user is online. */
export function updatePresence(core: Core, userId: string) {
  if (core.events.isConnected(userId)) {
    if (reportedOnline(core).has(userId)) return;
    reportedOnline(core).add(userId);
    core.events.sendToAccounts(connectedAudienceIds(core, userId), 'presence.online', { userId });
    return;
  }
  const timer = setTimeout(() => {
    if (core.isClosed || core.events.isConnected(userId) || !reportedOnline(core).delete(userId)) return;
    const lastSeenAt = findAccount(core, userId)?.lastSeenAt ?? null;
    core.events.sendToAccounts(connectedAudienceIds(core, userId), 'presence.offline', {
      userId,
      lastSeenAt,
    });
  }, OFFLINE_GRACE_MS);
  timer.unref();
}

/** Wraps a change of who may see the user online: those affected see them go offline or come online. */
export function changePresenceAudience<Result>(core: Core, userId: string, change: () => Result): Result {
  if (!reportedOnline(core).has(userId)) return change();
  const audienceBefore = connectedAudienceIds(core, userId);
  const result = change();
  const audienceAfter = connectedAudienceIds(core, userId);
  const offlinePresence = { userId, lastSeenAt: null, lastSeenApprox: 'recently' };
  const difference = (ids: string[], others: string[]) => ids.filter((id) => !others.includes(id));
  core.events.sendToAccounts(difference(audienceBefore, audienceAfter), 'presence.offline', offlinePresence);
  core.events.sendToAccounts(difference(audienceAfter, audienceBefore), 'presence.online', { userId });
  return result;
}

/** Reports a deleted account as offline immediately, with the same event for everyone. */
export function notifyAccountDeleted(core: Core, userId: string, acquaintanceIds: string[]) {
  reportedOnline(core).delete(userId);
  const offlinePresence = { userId, lastSeenAt: null, lastSeenApprox: 'long_ago' };
  core.events.sendToAccounts(acquaintanceIds, 'presence.offline', offlinePresence);
}

function connectedAudienceIds(core: Core, userId: string) {
  const connected = new Set([...core.events.connections].map((connection) => connection.userId));
  return core.directory.presenceAudienceIds(userId).filter((id) => connected.has(id));
}

/** Returns the online users whose presence the viewer may see; never strangers. */
export function listVisibleOnlineUserIds(core: Core, viewerId: string) {
  const others = [...onlineUserIds(core)].filter((userId) => userId !== viewerId);
  return core.directory.knownPresenceIds(viewerId, others);
}

export function updateLastSeen(core: Core, userId: string) {
  core.db.run('UPDATE accounts SET lastSeenAt = ? WHERE id = ?', core.clock.iso(), userId);
}

/** The chats in which each user was last reported as typing. */
const typingChats = perServer(() => new Map<string, Set<string>>());

/** Returns false if the user may not write there. */
export function startTyping(core: Core, userId: string, conversationId: string) {
  if (!core.directory.canWrite(conversationId, userId)) return false;
  const chatIds = typingChats(core).get(userId) ?? new Set<string>();
  typingChats(core).set(userId, chatIds.add(conversationId));
  notifyTyping(core, userId, conversationId, /* isTyping */ true);
  return true;
}

/** Stops typing in one chat, or in all. */
export function stopTyping(core: Core, userId: string, conversationId?: string) {
  const chatIds = typingChats(core).get(userId);
  for (const id of conversationId ? [conversationId] : (chatIds ?? [])) {
    if (chatIds?.delete(id)) notifyTyping(core, userId, id, /* isTyping */ false);
  }
}

function notifyTyping(core: Core, userId: string, conversationId: string, isTyping: boolean) {
  const others = core.directory.memberIds(conversationId).filter((id) => id !== userId);
  core.events.sendTyping(others, { conversationId, userId, isTyping });
}
