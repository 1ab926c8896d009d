/** Online and typing status, sent to the users who may see it. */
import { findAccount } from './accounts.ts';
import type { Core } from './core.ts';
import { perServer } from './memory.ts';

/** A client that reconnects within this time does not appear offline. */
const OFFLINE_GRACE_MS = 1500;

/** Users last reported to others as online. */
const shownOnline = perServer(() => new Set<string>());

/** Includes users who are just reconnecting. */
export function onlineUserIds(core: Core): ReadonlySet<string> {
  return shownOnline(core);
}

/** Must be called after anything that may change whether the user is online. */
export function updatePresence(core: Core, userId: string) {
  if (core.events.isConnected(userId)) {
    if (shownOnline(core).has(userId)) return;
    shownOnline(core).add(userId);
    core.events.sendToAccounts(witnessIds(core, userId), 'presence.online', { userId });
    return;
  }
  const timer = setTimeout(() => {
    if (core.isClosed || core.events.isConnected(userId) || !shownOnline(core).delete(userId)) return;
    const lastSeenAt = findAccount(core, userId)?.lastSeenAt ?? null;
    core.events.sendToAccounts(witnessIds(core, userId), 'presence.offline', { userId, lastSeenAt });
  }, OFFLINE_GRACE_MS);
  timer.unref();
}

/** Wraps a change of who may see the user online: those affected see them go offline or come online. */
export function changePresenceAudience<Answer>(core: Core, userId: string, change: () => Answer): Answer {
  if (!shownOnline(core).has(userId)) return change();
  const before = witnessIds(core, userId);
  const answer = change();
  const now = witnessIds(core, userId);
  const gone = { userId, lastSeenAt: null, lastSeenApprox: 'recently' };
  const without = (ids: string[], others: string[]) => ids.filter((id) => !others.includes(id));
  core.events.sendToAccounts(without(before, now), 'presence.offline', gone);
  core.events.sendToAccounts(without(now, before), 'presence.online', { userId });
  return answer;
}

/** Reports a deleted account as offline immediately, with the same event for everyone. */
export function notifyAccountDeleted(core: Core, userId: string, acquaintanceIds: string[]) {
  shownOnline(core).delete(userId);
  const gone = { userId, lastSeenAt: null, lastSeenApprox: 'long_ago' };
  core.events.sendToAccounts(acquaintanceIds, 'presence.offline', gone);
}

function witnessIds(core: Core, userId: string) {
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
const typingIn = perServer(() => new Map<string, Set<string>>());

/** Returns false if the user may not write there. */
export function startTyping(core: Core, userId: string, conversationId: string) {
  if (!core.directory.mayWrite(conversationId, userId)) return false;
  const chats = typingIn(core).get(userId) ?? new Set<string>();
  typingIn(core).set(userId, chats.add(conversationId));
  tellTyping(core, userId, conversationId, true);
  return true;
}

/** Stops typing in one chat, or in all. */
export function stopTyping(core: Core, userId: string, conversationId?: string) {
  const chats = typingIn(core).get(userId);
  for (const id of conversationId ? [conversationId] : (chats ?? [])) {
    if (chats?.delete(id)) tellTyping(core, userId, id, false);
  }
}

function tellTyping(core: Core, userId: string, conversationId: string, isTyping: boolean) {
  const others = core.directory.memberIds(conversationId).filter((id) => id !== userId);
  core.events.typingChanged(others, { conversationId, userId, isTyping });
}
