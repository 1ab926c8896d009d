import type { KeyV2Header } from './envelopes';

export interface OutgoingEnvelope {
  ciphertext: string;
  cryptoFormat: 'KEY_V2' | 'STUB_V1';
  messageHeader: KeyV2Header | null;
  /** Only for KEY_V2. */
  keyVersion?: number;
}
export type EnvelopeDecodeResult =
  | { status: 'decoded'; text: string; reason?: undefined }
  | { status: 'failed' | 'missing_session'; reason: string; text?: undefined };

export interface OutgoingMessage {
  conversationId: string;
  conversationType: 'direct' | 'group';
  peerUserId?: string | null;
  /** For the legacy form: 0 in direct chats, else the group's active key version. */
  keyVersion: number;
  plaintext: string;
  senderId?: string | null;
  replyToSenderId?: string | null;
}
export interface EditedMessage {
  conversationId: string;
  conversationType: 'direct' | 'group';
  peerUserId?: string | null;
  keyVersion: number;
  plaintext: string;
  /** The message as it was stored before the edit. */
  original: { cryptoFormat: string; messageHeader: unknown; senderId: string | null };
}
export interface IncomingMessage {
  conversationId: string;
  conversationType: 'direct' | 'group';
  senderId: string | null;
  senderDeviceId: string | null;
  cryptoFormat: string;
  ciphertext: string | null;
  /** An object or its JSON text. */
  messageHeader: unknown;
}
export declare function prepareOutgoingEnvelope(message: OutgoingMessage): Promise<OutgoingEnvelope>;
export declare function prepareEditedCiphertext(message: EditedMessage): Promise<string>;
export declare function decodeIncomingEnvelope(message: IncomingMessage): Promise<EnvelopeDecodeResult>;
export declare function decodeKeyV2Preview(
  message: Pick<IncomingMessage, 'conversationId' | 'senderId' | 'messageHeader'>,
): Promise<string | null>;
export declare function sealRecentHistoryToBot(conversationId: string, botUserId: string): Promise<number>;
