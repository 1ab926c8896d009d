/** Converts between the server's record of a scheduled message and what its author sees. */
import { ownUserId } from '@/core/current-account';
import { decodeIncomingEnvelope, prepareOutgoingEnvelope } from '@/crypto/message-envelopes';
import type { ScheduledMessageRecord } from '@/model/types/scheduled';
import type { ConversationContext } from '@/model/types/timeline';
import { ensureActiveKeyState } from '@/storage/group-key-state';
import { toCryptoConversationType } from '@/store/message-store';

type EncryptedFields = 'senderId' | 'senderDeviceId' | 'cryptoFormat' | 'ciphertext' | 'messageHeader';

export interface ScheduledMessage extends Omit<ScheduledMessageRecord, EncryptedFields> {
  /** Holds a placeholder when the text could not be decrypted. */
  renderText: string;
  decodeStatus: 'decoded' | 'failed';
}

/** Sorts by time. Messages that wait for someone to come online follow, in the order they were written. */
export function compareScheduled(a: ScheduledMessage, b: ScheduledMessage): number {
  if (a.scheduledAt && !b.scheduledAt) return -1;
  if (!a.scheduledAt && b.scheduledAt) return 1;
  const timeA = a.scheduledAt || a.createdAt;
  const timeB = b.scheduledAt || b.createdAt;
  if (timeA === timeB) return 0;
  return timeA < timeB ? -1 : 1;
}

export async function toRow(record: ScheduledMessageRecord): Promise<ScheduledMessage> {
  const { senderId, senderDeviceId, cryptoFormat, ciphertext, messageHeader, ...fields } = record;
  const result = await decodeIncomingEnvelope({
    conversationId: record.conversationId,
    conversationType: 'group',
    senderId,
    senderDeviceId,
    cryptoFormat,
    ciphertext,
    messageHeader,
  });
  return result.status === 'decoded'
    ? { ...fields, renderText: result.text, decodeStatus: 'decoded' }
    : { ...fields, renderText: 'Не удалось расшифровать', decodeStatus: 'failed' };
}

export async function encryptContent(context: ConversationContext, text: string) {
  const { conversationId, groupStateVersion, peerUserId } = context;
  const conversationType = toCryptoConversationType(context.conversationType);
  const { ciphertext, cryptoFormat, keyVersion, messageHeader } = await prepareOutgoingEnvelope({
    conversationId,
    conversationType,
    peerUserId: peerUserId ?? undefined,
    keyVersion: await ensureActiveKeyState(conversationId, conversationType, groupStateVersion),
    plaintext: text.trim(),
    senderId: ownUserId(),
  });
  return { ciphertext, cryptoFormat, keyVersion, messageHeader: messageHeader ?? undefined };
}
