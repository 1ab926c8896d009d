import type { ServerEvents } from '@/model/server-events';
import type { ListenerTurn } from '@/tools/event-hub';
import { combineCleanups } from '@/tools/listeners';
import { onChannelEvent, onServerEvent } from './server-events';

type Hear<Name extends keyof ServerEvents> = (event: ServerEvents[Name]) => void;

export interface MessageEventHandlers {
  onNew?: Hear<'message.new'>;
  onEdited?: Hear<'message.edited'>;
  onDeleted?: Hear<'message.deleted'>;
  onAck?: Hear<'message.ack'>;
  onReactionChanged?: Hear<'message.reaction_changed'>;
  onDiscussionChanged?: Hear<'message.discussion_changed'>;
  onUnreadCountChanged?: Hear<'unread_count_changed'>;
  onConversationReadUpdated?: Hear<'conversation_read_updated'>;
  /** Called after every successful connection, including the first one. */
  onReconnect?(): void;
}

export interface FeedEventHandlers {
  onNew?: Hear<'message.new'>;
  onEdited?: Hear<'message.edited'>;
  onDeleted?: Hear<'message.deleted'>;
  onReactionChanged?: Hear<'message.reaction_changed'>;
  onDiscussionChanged?: Hear<'message.discussion_changed'>;
  onFeedChanged?: Hear<'message.feed_changed'>;
}

export interface SpaceEventHandlers {
  onSpaceAdded?(): void;
  onSpaceChanged?(): void;
}

/** Creates a setter for the handlers of a group of events. New handlers replace the previous ones. */
function createOwnership<Handlers extends object>(
  eventOf: { [Key in Exclude<keyof Handlers, 'onReconnect'>]-?: keyof ServerEvents },
  turn: ListenerTurn,
): (handlers: Handlers & { onReconnect?(): void }) => void {
  let stops: (() => void)[] = [];
  return (handlers) => {
    for (const stop of stops) stop();
    stops = (Object.entries(eventOf) as [keyof Handlers, keyof ServerEvents][]).flatMap(([key, name]) => {
      const hear = handlers[key] as ((event: object) => void) | undefined;
      return hear ? [onServerEvent(name, hear, turn)] : [];
    });
    if (handlers.onReconnect) stops.push(onChannelEvent('connected', handlers.onReconnect, turn));
  };
}

export const setMessageEventHandlers = createOwnership<MessageEventHandlers>(
  {
    onNew: 'message.new',
    onEdited: 'message.edited',
    onDeleted: 'message.deleted',
    onAck: 'message.ack',
    onReactionChanged: 'message.reaction_changed',
    onDiscussionChanged: 'message.discussion_changed',
    onUnreadCountChanged: 'unread_count_changed',
    onConversationReadUpdated: 'conversation_read_updated',
  },
  'messages',
);

export const setFeedEventHandlers = createOwnership<FeedEventHandlers>(
  {
    onNew: 'message.new',
    onEdited: 'message.edited',
    onDeleted: 'message.deleted',
    onReactionChanged: 'message.reaction_changed',
    onDiscussionChanged: 'message.discussion_changed',
    onFeedChanged: 'message.feed_changed',
  },
  'feed',
);

export const setSpaceEventHandlers = createOwnership<SpaceEventHandlers>(
  { onSpaceAdded: 'space.added', onSpaceChanged: 'space.changed' },
  'others',
);

const subscriber =
  <Name extends keyof ServerEvents>(name: Name) =>
  (listener: Hear<Name>) =>
    onServerEvent(name, listener);

export const subscribeJoinRequestsChanged = subscriber('conversation.join_request');
/** Several chats can be open on top of each other: each listens for its own pins. */
export const onPinChanged = subscriber('conversation.pin_changed');
export const onAttachmentTranscribed = subscriber('attachment.transcribed');
export const onTopicsChanged = subscriber('conversation.topics_changed');
export const onConversationCleared = subscriber('conversation.cleared');
export const onSpaceVisibilityChanged = subscriber('spaces.visibility_changed');

/** The account's inbox has changed on the server, or may have while disconnected: time for the delta sync. */
export function onInboxChanged(listener: () => void): () => void {
  return combineCleanups(
    onServerEvent('inbox.changed', listener),
    onChannelEvent('connected', listener, 'messages'),
  );
}
