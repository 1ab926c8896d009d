/**
 * The server-to-client side of the real-time channel. It can be used anywhere, including request handlers:
 * events are then sent in order, after the response. Events of a transaction are sent once it is committed.
 *
 *   core.events.sendToAccount(userId, 'space.added', {});
 *   core.events.sendToAccounts(memberIds, 'message.new', { conversationId, message });
 *   core.events.sendToAccount(userId, 'conversation.cleared', { conversationId }, { exceptDeviceId });
 *   core.events.sendToDevice(deviceId, 'conversation.e2e_updated', { conversationId });
 *   core.events.sendUnreadCount(member);
 *   core.events.sendInboxChanged(userId);   // the last event of a change
 *
 * Events with a `conversationId` or `spaceId` in their payload skip devices that hide that space. realtime.ts
 * manages the connections.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import type { Clock } from './clock.ts';
import type { Directory } from './directory.ts';
import type { RequestLog } from './request-log.ts';
import type { Switches } from './switches.ts';

export interface Connection {
  id: string;
  userId: string;
  username: string;
  sessionId: string;
  deviceId: string | null;
  /** Opened by a background task; receives only the events such a task needs. */
  background: boolean;
  /** When it connected or last sent a heartbeat, by the real clock. */
  lastHeartbeatAt: number;
  /** Closes it permanently: the client does not reconnect automatically. */
  close(): void;
  /** Drops it the way a network loss would: the client reconnects. */
  drop(): void;
}

type Exclusions = { exceptDeviceId?: string | null; exceptConnection?: Connection };
type ThrottledEvent = { latestSend?: () => void; order: number; timer?: NodeJS.Timeout };
type UnreadCount = { userId: string; conversationId: string; unreadCount: number; inboxRevision: number };
type HeldEvents = { sends: (() => void)[]; done: boolean };

const BACKGROUND_EVENTS =
  /^(message\.|inbox\.|unread_count_changed|space\.changed|conversation\.e2e_|account\.|call\.|connection\.)/;
/** Signalling between the two sides of a call. */
const UNLOGGED_EVENTS = /^call\.(sdp|ice|media_update)$/;
/** Pause between events of which only the newest matters: each makes clients re-render or send requests. */
const THROTTLE_MS = 300;
/**
 * Events are sent in slices of this length, so that responses get through in between. Slices grow once events
 * are late: then the client that keeps the server busy waits, not everyone else.
 */
const SLICE_MS = 5;
/** Visible clients send a heartbeat every 20 s. */
const ONLINE_MS = 60_000;

export class Events {
  readonly connections = new Set<Connection>();
  /** Set by the open channel, which serializes an event once for all receivers. */
  emit: (receivers: Connection[], event: string, payload: object) => void = () => {};
  /** Demo users that the control port has set online. */
  readonly forcedOnline = new Set<string>();
  readonly #context: { clock: Clock; directory: Directory; switches: Switches; log: RequestLog };
  readonly #heldEvents = new AsyncLocalStorage<HeldEvents>();
  readonly #queuedSends: { send: () => void; since: number }[] = [];
  #slice: NodeJS.Immediate | undefined;
  readonly #throttled = new Map<string, ThrottledEvent>();
  #lastOrder = 0;

  constructor(context: { clock: Clock; directory: Directory; switches: Switches; log: RequestLog }) {
    this.#context = context;
  }

  sendToAccount(userId: string, event: string, payload: object, exclusions: Exclusions = {}) {
    this.sendToAccounts([userId], event, payload, exclusions);
  }

  sendToAccounts(userIds: Iterable<string>, event: string, payload: object, exclusions: Exclusions = {}) {
    const receiverIds = new Set(userIds);
    const { exceptDeviceId, exceptConnection } = exclusions;
    this.#send(event, payload, (connection) => {
      if (connection === exceptConnection || !receiverIds.has(connection.userId)) return false;
      return !exceptDeviceId || connection.deviceId !== exceptDeviceId;
    });
  }

  sendToDevice(deviceId: string, event: string, payload: object) {
    this.sendToDevices([deviceId], event, payload);
  }

  sendToDevices(deviceIds: Iterable<string>, event: string, payload: object) {
    const receiverIds = new Set(deviceIds);
    this.#send(event, payload, ({ deviceId }) => deviceId !== null && receiverIds.has(deviceId));
  }

  sendUnreadCount({ userId, conversationId, unreadCount, inboxRevision }: UnreadCount) {
    const payload = { conversationId, unreadCount, inboxRevision: String(inboxRevision) };
    const send = () => this.sendToAccount(userId, 'unread_count_changed', payload);
    // The later of two concurrent requests may be answered first. `order` keeps its count from being replaced
    // by the older one.
    const order = ++this.#lastOrder;
    this.#sendAfterResponse(() => this.#throttle(`${userId} ${conversationId}`, send, order));
  }

  sendInboxChanged(userId: string) {
    const send = () => this.sendToAccount(userId, 'inbox.changed', {});
    // Queued a second time, so that it follows all other events of the same change.
    this.#sendAfterResponse(() => this.#queue(() => this.#throttle(userId, send)));
  }

  sendTyping(userIds: string[], typing: { conversationId: string; userId: string; isTyping: boolean }) {
    const send = () => this.sendToAccounts(userIds, 'typing.update', typing);
    this.#sendAfterResponse(() => this.#throttle(`typing ${typing.userId} ${typing.conversationId}`, send));
  }

  /** `requestingDeviceId` needs the key. Requests of different devices are throttled separately. */
  sendKeyNeeded(deviceIds: string[], conversationId: string, requestingDeviceId = '') {
    const send = () => this.sendToDevices(deviceIds, 'conversation.e2e_key_needed', { conversationId });
    this.#sendAfterResponse(() => this.#throttle(`key ${conversationId} ${requestingDeviceId}`, send));
  }

  isDeviceConnected(deviceId: string) {
    return [...this.connections].some((connection) => connection.deviceId === deviceId);
  }

  /** Whether the user is connected right now. presence.ts decides what others see. */
  isConnected(userId: string) {
    if (this.forcedOnline.has(userId)) return true;
    const since = Date.now() - ONLINE_MS;
    return [...this.connections].some(
      (connection) =>
        connection.userId === userId && !connection.background && connection.lastHeartbeatAt >= since,
    );
  }

  /** A connection from before the registration receives the new device's events, such as its first keys. */
  setSessionDevice(sessionId: string, deviceId: string) {
    for (const connection of this.connections) {
      if (connection.sessionId === sessionId) connection.deviceId = deviceId;
    }
  }

  closeSession(sessionId: string) {
    this.#sendAfterResponse(() => {
      for (const connection of this.connections) if (connection.sessionId === sessionId) connection.close();
    });
  }

  /** Runs a request handler and holds back its events: `release` sends them, `discard` drops them. */
  hold<Result>(handler: () => Result) {
    const held: HeldEvents = { sends: [], done: false };
    const finish = (shouldSend: boolean) => {
      if (held.done) return;
      held.done = true;
      if (shouldSend) for (const send of held.sends) this.#queue(send);
    };
    return {
      result: this.#heldEvents.run(held, handler),
      release: () => finish(/* shouldSend */ true),
      discard: () => finish(/* shouldSend */ false),
    };
  }

  /** Runs a transaction and holds back its events: they are sent if it succeeds and dropped if it fails. */
  sendAfterCommit = <Result>(action: () => Result): Result => {
    const held: HeldEvents = { sends: [], done: false };
    try {
      const result = this.#heldEvents.run(held, action);
      for (const send of held.sends) this.#sendAfterResponse(send);
      return result;
    } finally {
      held.done = true; // timers started by the action keep this context
    }
  };

  /** Sends the events of the action even if the surrounding request fails. */
  sendAnyway(action: () => void) {
    this.#heldEvents.run({ sends: [], done: true }, action);
  }

  stop() {
    clearImmediate(this.#slice);
    for (const { timer } of this.#throttled.values()) clearTimeout(timer);
  }

  /**
   * Throttles sends by key: of several within one pause only the newest is sent, a lower `order` being older.
   */
  #throttle(key: string, send: () => void, order = 0) {
    const existing = this.#throttled.get(key);
    if (existing) {
      if (order >= existing.order) Object.assign(existing, { latestSend: send, order });
      return;
    }
    const throttled: ThrottledEvent = { latestSend: send, order };
    this.#throttled.set(key, throttled);
    const sendLatest = () => {
      if (!throttled.latestSend) return this.#throttled.delete(key);
      throttled.latestSend();
      throttled.latestSend = undefined;
      throttled.timer = setTimeout(sendLatest, THROTTLE_MS).unref();
    };
    this.#queue(sendLatest);
  }

  #sendAfterResponse(send: () => void) {
    const held = this.#heldEvents.getStore();
    if (held && !held.done) held.sends.push(send);
    else this.#queue(send);
  }

  #queue(send: () => void) {
    this.#queuedSends.push({ send, since: performance.now() });
    this.#slice ??= setImmediate(() => this.#sendSlice());
  }

  #sendSlice() {
    const startedAt = performance.now();
    const delayMs = startedAt - this.#queuedSends[0]!.since;
    const end = startedAt + Math.max(SLICE_MS, delayMs / 2);
    try {
      while (this.#queuedSends.length > 0 && performance.now() < end) this.#queuedSends.shift()!.send();
    } finally {
      // Also runs when a send throws, so that the others are still sent.
      this.#slice = this.#queuedSends.length > 0 ? setImmediate(() => this.#sendSlice()) : undefined;
    }
  }

  #send(event: string, payload: object, isReceiver: (connection: Connection) => boolean) {
    this.#sendAfterResponse(() => {
      const { clock, directory, switches, log } = this.#context;
      if (switches.muteEvents.includes(event)) return;
      const hidingDeviceIds = new Set<string | null>(
        'conversationId' in payload ? directory.hidingDeviceIds(String(payload.conversationId)) : [],
      );
      const isSpaceHidden = ({ deviceId }: Connection) =>
        deviceId !== null && 'spaceId' in payload && directory.isHiddenOn(deviceId, String(payload.spaceId));
      const receivers = [...this.connections].filter((connection) => {
        if (!isReceiver(connection) || hidingDeviceIds.has(connection.deviceId) || isSpaceHidden(connection))
          return false;
        return !connection.background || BACKGROUND_EVENTS.test(event);
      });
      if (receivers.length === 0) return;
      this.emit(receivers, event, payload);
      if (UNLOGGED_EVENTS.test(event)) return;
      log.add({
        at: clock.iso(),
        method: 'EVENT',
        path: event,
        queryNames: [],
        account: [...new Set(receivers.map((connection) => connection.username))].join(', '),
        deviceId: null,
        status: null,
        durationMs: null,
        requestBytes: 0,
        answerBytes: 0,
      });
    });
  }
}
