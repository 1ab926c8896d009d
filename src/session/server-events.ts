import { isDecoyMode } from '@/core/this-account';
import { readServerEvent } from '@/model/readers/events';
import type { ServerEvents } from '@/model/server-events';
import { onNetworkChange } from '@/platform/network';
import { createEventHub } from '@/tools/event-hub';
import { stopAll } from '@/tools/listeners';

const events = createEventHub<ServerEvents>('server-events');
const unseen = createEventHub<ServerEvents>('server-events');

/**
 * Whoever wants an event of the server asks for it here; the answer takes the wish back. All of them are about the real
 * chats: behind the decoy PIN it is silent.
 */
export const onServerEvent = events.on;
/** For what goes on unseen there, like keys. */
export const onServerEventAlways = unseen.on;

/** For the channel, which receives them as they come. */
export function tellServerEvent(name: string, payload: unknown) {
  const event = readServerEvent(name as keyof ServerEvents, payload);
  if (!event) return;
  unseen.tell(name as keyof ServerEvents, event);
  if (!isDecoyMode()) events.tell(name as keyof ServerEvents, event);
}

/** What becomes of the channel itself. */
interface ChannelEvents {
  /** After every successful connection, the first one included: time to fetch what was missed. */
  connected: undefined;
  /** The server gives a sign of life about twice a minute. */
  alive: undefined;
  interrupted: undefined;
  /** The session does not want the channel any more. */
  closed: undefined;
}

const channel = createEventHub<ChannelEvents>('channel');
export const onChannelEvent = channel.on;
export const tellChannelEvent = channel.tell;

/**
 * For what has failed without a line. Listens to both: the channel does not notice a short loss, and one that was closed
 * does not connect again.
 */
export const onLineBack = (act: () => unknown): (() => void) =>
  stopAll(
    onChannelEvent('connected', () => void act()),
    onNetworkChange((isOnline) => void (isOnline && act())),
  );

/**
 * For what is drawn from an event: `read` asks the server again after each one that concerns it, and whenever the line
 * is back, since nobody tells what happened while the channel was away.
 */
export function whenChanged<Name extends keyof ServerEvents>(
  name: Name,
  read: () => unknown,
  concerns: (event: ServerEvents[Name]) => boolean = () => true,
): () => void {
  return stopAll(
    onServerEvent(name, (event) => void (concerns(event) && read())),
    onLineBack(read),
  );
}
