import { isDecoyMode } from '@/core/current-account';
import { parseServerEvent } from '@/model/parsers/events';
import type { ServerEvents } from '@/model/server-events';
import { onNetworkChange } from '@/platform/network';
import { createEventHub } from '@/tools/event-hub';
import { combineCleanups } from '@/tools/listeners';

const events = createEventHub<ServerEvents>('server-events');
const unfilteredEvents = createEventHub<ServerEvents>('server-events');

/**
 * Subscribes to a server event and returns a function that unsubscribes. All events are about the real chats,
 * so none are emitted behind the decoy PIN.
 */
export const onServerEvent = events.on;
/** For events that are also handled behind the decoy PIN, unnoticed, such as those for keys. */
export const onServerEventAlways = unfilteredEvents.on;

/** Called by the channel for every event it receives. */
export function emitServerEvent(name: string, payload: unknown) {
  const event = parseServerEvent(name as keyof ServerEvents, payload);
  if (!event) return;
  unfilteredEvents.emit(name as keyof ServerEvents, event);
  if (!isDecoyMode()) events.emit(name as keyof ServerEvents, event);
}

/** Events of the channel itself. */
interface ChannelEvents {
  /** After every successful connection, including the first one: time to fetch what was missed. */
  connected: undefined;
  /** The server sends a sign of life about twice a minute. */
  alive: undefined;
  interrupted: undefined;
  /** The session no longer wants the channel. */
  closed: undefined;
}

const channel = createEventHub<ChannelEvents>('channel');
export const onChannelEvent = channel.on;
export const emitChannelEvent = channel.emit;

/**
 * For retrying what failed offline. Listens to both events: the channel does not notice short interruptions,
 * and does not reconnect once closed.
 */
export const onBackOnline = (retry: () => unknown): (() => void) =>
  combineCleanups(
    onChannelEvent('connected', () => void retry()),
    onNetworkChange((isOnline) => {
      if (isOnline) void retry();
    }),
  );

/**
 * For data that depends on an event. Calls `reload` after every event that concerns it, and whenever the
 * connection is back, because events are lost while the channel is disconnected.
 */
export function onEventOrReconnect<Name extends keyof ServerEvents>(
  name: Name,
  reload: () => unknown,
  isRelevant: (event: ServerEvents[Name]) => boolean = () => true,
): () => void {
  return combineCleanups(
    onServerEvent(name, (event) => {
      if (isRelevant(event)) void reload();
    }),
    onBackOnline(reload),
  );
}
