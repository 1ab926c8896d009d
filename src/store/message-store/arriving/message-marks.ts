/** What the chat screen checks about a message when rendering it. Changes here do not trigger a render. */
import { perAccount } from '@/core/account-store';

/** Client message ids of messages written on this device, until the open chat has scrolled to them. */
export const justSentClientIds = new Set<string>();

/** Row keys of messages that reached the open chat while no one was looking at it. */
export const awayArrivalKeys = new Set<string>();

/** By chat, the user's own messages that received a reaction while the chat was closed. */
export const unreadReactionMessageIds = perAccount(() => new Map<string, Set<string>>());
