/** Storing messages from the server takes one read and one write, whatever they bring along. */
import { advancePreviewStep, selectConversation, toConversation } from '../conversations';
import { writeBatch } from '../db-queues';
import { getLocalDb } from '../local-db';
import { JSON_LIST } from '../rows';
import type {
  ConversationPreview,
  LocalConversationRecord,
  LocalMessageRecord,
  MessageView,
  PendingOutgoingMessage,
} from '../types';
import { notifyLocalMessagesChanged } from './changes';
import type { StoredMessage } from './history';
import { type StoredOutgoing, toPendingOutgoing } from './outbox';
import { createMessageSteps } from './records';
import { createViewSteps } from './views';

/** What the device knows about messages that have arrived. */
export interface ExistingRecords {
  /** Null for chats that are in no list, such as comments. */
  chat: LocalConversationRecord | null;
  messages: Map<string, StoredMessage>;
  views: Map<string, MessageView>;
  /** Outbox entries of messages sent from this device, by client message id. */
  unsent: Map<string, PendingOutgoingMessage>;
}

export async function readExistingRecords(
  conversationId: string,
  arrived: { id: string; clientMessageId: string }[],
): Promise<ExistingRecords> {
  const ids = JSON.stringify(arrived.map(({ id }) => id));
  const clientIds = JSON.stringify(arrived.map(({ clientMessageId }) => clientMessageId));
  const db = await getLocalDb();
  const [chats, messages, views, unsent] = await db.batch<
    [Record<string, unknown>, StoredMessage, MessageView, StoredOutgoing]
  >([
    selectConversation(conversationId),
    [`SELECT * FROM local_messages WHERE messageId IN ${JSON_LIST}`, [ids]],
    [`SELECT * FROM local_message_views WHERE messageId IN ${JSON_LIST}`, [ids]],
    [
      `SELECT * FROM pending_outgoing_messages WHERE conversationId = ? AND clientMessageId IN ${JSON_LIST}`,
      [conversationId, clientIds],
    ],
  ]);
  const [chat] = chats.rows;
  return {
    chat: chat ? toConversation(chat) : null,
    messages: new Map(messages.rows.map((message) => [message.messageId, message])),
    views: new Map(views.rows.map((view) => [view.messageId, view])),
    unsent: new Map(unsent.rows.map((row) => [row.clientMessageId, toPendingOutgoing(row)])),
  };
}

export interface ArrivedMessages {
  messages: LocalMessageRecord[];
  views: MessageView[];
  /** Local ids of the outbox entries that have arrived. */
  delivered: string[];
  /** The chat's preview in the list. */
  preview: ConversationPreview | null;
}

export async function storeArrivedMessages({
  messages,
  views,
  delivered,
  preview,
}: ArrivedMessages): Promise<void> {
  await writeBatch([
    ...createMessageSteps(messages),
    ...createViewSteps(views),
    [
      `DELETE FROM pending_outgoing_messages WHERE localPendingId IN ${JSON_LIST}`,
      [JSON.stringify(delivered)],
    ],
    ...(preview ? [advancePreviewStep(preview)] : []),
  ]);
  notifyLocalMessagesChanged({ conversationIds: messages.map(({ conversationId }) => conversationId) });
}
