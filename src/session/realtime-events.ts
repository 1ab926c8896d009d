import type { ServerEvents } from '@/model/server-events';
import type { ListenerPriority } from '@/tools/event-hub';
import { combineCleanups } from '@/tools/listeners';
import { onChannelEvent, onServerEvent } from './server-events';

type Listener<Name extends keyof ServerEvents> = (event: ServerEvents[Name]) => void;

export interface MessageEventHandlers {
  onNew?: Listener<'message.new'>;
  onEdited?: Listener<'message.edited'>;
  onDeleted?: Listener<'message.deleted'>;
  onAck?: Listener<'message.ack'>;
  onReactionChanged?: Listener<'message.reaction_changed'>;
  onDiscussionChanged?: Listener<'message.discussion_changed'>;
  onUnreadCountChanged?: Listener<'unread_count_changed'>;
  onConversationReadUpdated?: Listener<'conversation_read_updated'>;
  /** Called after every successful connection, including the first one. */
  onReconnect?(): void;
}

export interface FeedEventHandlers {
  onNew?: Listener<'message.new'>;
  onEdited?: Listener<'message.edited'>;
  onDeleted?: Listener<'message.deleted'>;
  onReactionChanged?: Listener<'message.reaction_changed'>;
  onDiscussionChanged?: Listener<'message.discussion_changed'>;
  onFeedChanged?: Listener<'message.feed_changed'>;
}

export interface SpaceEventHandlers {
  onSpaceAdded?(): void;
  onSpaceChanged?(): void;
}

/** Creates a setter for the handlers of a group of events. New handlers replace the previous ones. */
function createHandlerSetter<Handlers extends object>(
  eventNames: { [Key in Exclude<keyof Handlers, 'onReconnect'>]-?: keyof ServerEvents },
  priority: ListenerPriority,
): (handlers: Handlers & { onReconnect?(): void }) => void {
  let unsubscribers: (() => void)[] = [];
  return (handlers) => {
    for (const unsubscribe of unsubscribers) unsubscribe();
    unsubscribers = (Object.entries(eventNames) as [keyof Handlers, keyof ServerEvents][]).flatMap(
      ([key, name]) => {
        const handler = handlers[key] as ((event: object) => void) | undefined;
        return handler ? [onServerEvent(name, handler, priority)] : [];
      },
    );
    if (handlers.onReconnect) unsubscribers.push(onChannelEvent('connected', handlers.onReconnect, priority));
  };
}

export const setMessageEventHandlers = createHandlerSetter<MessageEventHandlers>(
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

export const setFeedEventHandlers = createHandlerSetter<FeedEventHandlers>(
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

export const setSpaceEventHandlers = createHandlerSetter<SpaceEventHandlers>(
  { onSpaceAdded: 'space.added', onSpaceChanged: 'space.changed' },
  'others',
);

const subscriber =
  <Name extends keyof ServerEvents>(name: Name) =>
  (listener: Listener<Name>) =>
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
