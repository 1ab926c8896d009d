export type MetadataCryptoFormat = 'KEY_V2' | 'STUB_V1';

export declare function encryptGroupTitle(
  conversationId: string,
  metadataVersion: number,
  title: string,
): Promise<{ titleCiphertext: string; metadataCryptoFormat: MetadataCryptoFormat }>;
export declare function decryptGroupTitle(conversationId: string, ciphertext: string): Promise<string | null>;
export declare function encryptGroupDescription(
  conversationId: string,
  metadataVersion: number,
  description: string,
): Promise<{ descriptionCiphertext: string; metadataCryptoFormat: MetadataCryptoFormat }>;
export declare function decryptGroupDescription(
  conversationId: string,
  ciphertext: string,
): Promise<string | null>;
export declare function encryptTopicTitle(conversationId: string, title: string): Promise<string>;
export declare function decryptTopicTitle(conversationId: string, ciphertext: string): Promise<string | null>;
export declare function encryptSpaceName(
  spaceId: string,
  text: string,
): Promise<{ nameCiphertext: string; nameCryptoFormat: 'STUB_V1' }>;
export declare function decryptSpaceName(spaceId: string, ciphertext: string): Promise<string | null>;
export declare function encryptContactAlias(
  contactUserId: string,
  version: number,
  alias: string,
): Promise<string>;
export declare function decryptContactAlias(
  contactUserId: string,
  ciphertext: string,
): Promise<string | null>;
export declare function encryptContactNote(
  contactUserId: string,
  version: number,
  note: string,
): Promise<string>;
export declare function decryptContactNote(contactUserId: string, ciphertext: string): Promise<string | null>;
export declare function encryptContactPhoto(
  contactUserId: string,
  version: number,
  photo: string,
): Promise<string>;
export declare function decryptContactPhoto(
  contactUserId: string,
  ciphertext: string,
): Promise<string | null>;
