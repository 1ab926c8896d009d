import type { MessageEnvelope } from '@/model/types/messages';
import type { PushCount, PushPreview } from '@/model/types/session';

/** A message as a push carries it; a slim one has no text, only a sealed preview in its header. */
export type PushedEnvelope = MessageEnvelope & { slim?: boolean };

/** What a push leaves out. */
const ENVELOPE_DEFAULTS = {
  senderId: null,
  senderDeviceId: null,
  contentKind: 'STANDARD',
  cryptoFormat: 'STUB_V1',
  keyVersion: null,
  messageHeader: null,
  ciphertext: null,
  attachmentCipherRefs: null,
  systemNoticePayload: null,
  prevSequence: null,
  replyToMessageId: null,
  forwardedFromSenderId: null,
  threadId: null,
  viaBotUserId: null,
  viaBotKind: null,
  groupStateVersionSnapshot: null,
  deliveryState: 'SENT',
  editedAt: null,
  deletedAt: null,
  expiresAt: null,
  reactions: [],
  discussionConversationId: null,
  discussionCommentCount: null,
  discussionUnreadCount: null,
};

type Item = Record<string, unknown>;

function parseList(text: string | undefined): Item[] {
  if (!text) return [];
  try {
    const list = JSON.parse(text);
    return Array.isArray(list) ? list.filter((item) => item && typeof item === 'object') : [];
  } catch {
    return []; // one unreadable list must not cost the others
  }
}

function hasTexts(item: Item, names: string[]): boolean {
  return names.every((name) => typeof item[name] === 'string' && item[name] !== '');
}

export function parsePreviews(text?: string): PushPreview[] {
  const items = parseList(text).filter((item) => hasTexts(item, ['conversationId', 'text', 'sentAt']));
  return items as unknown as PushPreview[];
}

export function parseEnvelopes(text?: string): PushedEnvelope[] {
  const required = ['id', 'conversationId', 'sequence', 'clientMessageId', 'createdAt'];
  const items = parseList(text).filter((item) => hasTexts(item, required));
  return items.map((item) => ({ ...ENVELOPE_DEFAULTS, ...item }) as unknown as PushedEnvelope);
}

export function parseCounts(text?: string): PushCount[] {
  const items = parseList(text).filter(
    (item) =>
      hasTexts(item, ['conversationId', 'inboxRevision']) &&
      typeof item.unreadCount === 'number' &&
      /^\d{1,19}$/.test(item.inboxRevision as string),
  );
  return items as unknown as PushCount[];
}
