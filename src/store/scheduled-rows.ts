import { ownUserId } from '@/core/current-account';
import { decodeIncomingEnvelope, prepareOutgoingEnvelope } from '@/crypto/message-envelopes';
import type { ScheduledMessageRecord } from '@/model/types/scheduled';
import type { ConversationContext } from '@/model/types/timeline';
import { ensureActiveKeyState } from '@/storage/group-key-state';
import { toCryptoConversationType } from '@/store/message-store';

/** Converts between the server's record of a scheduled message and what its author sees. */

type EncryptedFields = 'senderId' | 'senderDeviceId' | 'cryptoFormat' | 'ciphertext' | 'messageHeader';

export interface ScheduledMessage extends Omit<ScheduledMessageRecord, EncryptedFields> {
  /** Holds a placeholder when the text could not be decrypted. */
  renderText: string;
  decodeStatus: 'decoded' | 'failed';
}

/** Sorts by time. Messages that wait for someone to come online follow, in the order they were written. */
export function compareScheduled(a: ScheduledMessage, b: ScheduledMessage): number {
  if (Boolean(a.scheduledAt) !== Boolean(b.scheduledAt)) return a.scheduledAt ? -1 : 1;
  const [first, second] = a.scheduledAt ? [a.scheduledAt, b.scheduledAt!] : [a.createdAt, b.createdAt];
  return first < second ? -1 : Number(first > second);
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
