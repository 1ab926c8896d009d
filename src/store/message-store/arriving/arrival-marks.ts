import { perAccount } from '@/core/account-store';

/** What the chat screen asks about a message when it draws it. A change here draws nothing by itself. */

/** Row keys and client message ids of rows that a live event or the user's own send added to the open chat. */
export const liveArrivalIds = new Set<string>();

/** Row keys of messages that reached the open chat while nobody looked at it. */
export const awayArrivalKeys = new Set<string>();

/** Chat to the user's own messages that got a reaction while the chat was closed. */
export const unreadReactionMessageIds = perAccount(() => new Map<string, Set<string>>());
