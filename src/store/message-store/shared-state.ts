import { onAccountScopeChange } from '@/core/account-scope';

/**
 * What the slices and the chat screen know beside the store's state: nothing here draws anything by
 * itself, so a change needs no new state.
 */

/** Row keys and client message ids of rows a live event or the user's own send added; the screen animates them. */
export const liveArrivalIds = new Set<string>();

/** Row keys of messages that reached the open chat while nobody looked at it. */
export const awayArrivalKeys = new Set<string>();

/** Chat to the user's own messages that got a reaction while the chat was closed. */
export const unreadReactionMessageIds = new Map<string, Set<string>>();
onAccountScopeChange(() => unreadReactionMessageIds.clear());

/** The chats activated last, oldest first. */
export const activationOrder: string[] = [];

/** The number of each chat's latest open; only that one may paint. */
export const openGeneration = new Map<string, number>();

/** The open that a jump has overtaken: it must not paint over the jump's window. */
export const reanchoredOpen = new Map<string, number>();

export const preloadMarks = new Map<string, { wantUnread: number; at: number }>();
