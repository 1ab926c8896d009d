import { perAccount } from '@/core/account-store';

/** What the chat screen asks about a message when it draws it. A change here draws nothing by itself. */

/** Client message ids of what the user has written on this device, until the open chat has gone there. */
export const justWritten = new Set<string>();

/** Row keys of messages that reached the open chat while nobody looked at it. */
export const awayArrivalKeys = new Set<string>();

/** Chat to the user's own messages that got a reaction while the chat was closed. */
export const unreadReactionMessageIds = perAccount(() => new Map<string, Set<string>>());
