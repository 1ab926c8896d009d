/** Complete records for tests; each test sets only the fields that matter to it. */
import { setActiveAccountScope } from '@/core/account-scope';
import type { Space } from '@/model/types/spaces';
import { getEmptyValues } from './field-types';
import { EMPTY_CHAT, EMPTY_MESSAGE, OUTGOING_FIELDS } from './fields';
import { toPendingOutgoing } from './messages/outbox';
import type { LocalConversationRecord, LocalMessageRecord, PendingOutgoingMessage } from './types';

let accounts = 0;

/** Signs in a new user with their own database, and returns the account scope. */
export function signInNewUser(): string {
  accounts += 1;
  const scope = `person-${accounts}`;
  setActiveAccountScope(scope);
  return scope;
}

const TIME = '2026-03-01T10:00:00.000Z';

export const chat = (fields: Partial<LocalConversationRecord> = {}): LocalConversationRecord => ({
  ...EMPTY_CHAT,
  conversationId: 'chat',
  type: 'direct',
  createdBy: '',
  createdAt: TIME,
  updatedAt: TIME,
  ...fields,
});

export const space = (id: string, fields: Partial<Space> = {}): Space => ({
  id,
  createdAt: TIME,
  nameCiphertext: null,
  nameCryptoFormat: 'STUB_V1',
  descriptionCiphertext: null,
  avatarRef: null,
  isLegacy: false,
  myRole: 'MEMBER',
  memberCount: 1,
  groupCount: 0,
  muted: false,
  mutedUntil: null,
  ...fields,
});

export const message = (sequence: number, fields: Partial<LocalMessageRecord> = {}): LocalMessageRecord => ({
  ...EMPTY_MESSAGE,
  messageId: `message-${sequence}`,
  conversationId: 'chat',
  sequence: String(sequence),
  senderId: 'anna',
  clientMessageId: `client-${sequence}`,
  contentKind: 'STANDARD',
  cryptoFormat: 'KEY_V2',
  keyVersion: 1,
  ciphertext: `sealed ${sequence}`,
  deliveryState: 'SENT',
  createdAt: TIME,
  ...fields,
});

export const unsent = (id: string, fields: Partial<PendingOutgoingMessage> = {}): PendingOutgoingMessage => ({
  ...toPendingOutgoing({
    ...getEmptyValues(OUTGOING_FIELDS),
    localPendingId: `local-${id}`,
    conversationId: 'chat',
    clientMessageId: id,
    draftText: 'Привет',
    sendStatus: 'pending',
    createdAt: TIME,
    conversationType: 'direct',
    peerUserId: 'anna',
  }),
  ...fields,
});
