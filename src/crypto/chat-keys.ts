export interface ChatKey {
  keyVersion: number;
  kid: string;
  key: Uint8Array;
}
export interface E2eBot {
  botUserId: string;
  username: string;
  deviceId: string;
  identityPublicKey: string;
  signingPublicKey: string;
  readsAll: boolean;
}
export const E2E_CAPABILITY = 'e2e_v2';
export declare class E2eKeyUnavailableError extends Error {}
export declare function getChatKey(
  conversationId: string,
  keyVersion: number,
  slot?: string,
): Promise<ChatKey | null>;
export declare function ensureSendKey(conversationId: string): Promise<ChatKey | null>;
export declare function ensureMetaKey(conversationId: string): Promise<ChatKey | null>;
export declare function getMetaKey(conversationId: string, keyVersion: number): Promise<ChatKey | null>;
export declare function botsToSealTo(
  conversationId: string,
  text: string,
  replyToSenderId: string | null,
): Promise<E2eBot[]>;
export declare function encryptedChatBot(conversationId: string, botUserId: string): Promise<E2eBot | null>;
export declare function isChatEndToEnd(conversationId: string): Promise<boolean>;
export declare function serviceKeyRequest(conversationId: string): Promise<void>;
export declare function onE2eUpdated(conversationId: string): Promise<void>;
export declare function invalidateE2eState(conversationId: string): void;
export declare function onChatKeysChanged(listener: (conversationId: string) => void): () => void;
export declare function withLocalKeysOnly<T>(task: () => Promise<T>): Promise<T>;
