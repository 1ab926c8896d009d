import type { AccountKey } from './account-key';

export interface PasswordKdf {
  alg: string;
  /** Base64 of 16 random bytes. */
  salt: string;
  memoryKiB: number;
  iterations: number;
  parallelism: number;
}
export interface PasswordKeys {
  loginKey: string;
  encKey: Uint8Array;
}
export interface AccountKeyArchive {
  keyVersion: number;
  keyId: string;
  n: string;
  c: string;
}
export type PreloginAnswer = { supported: true; kdf: PasswordKdf | null } | { supported: false };
export declare function newKdf(): PasswordKdf;
export declare function derivePasswordKeys(password: string, kdf: PasswordKdf): Promise<PasswordKeys>;
export declare function prelogin(email: string): Promise<PreloginAnswer>;
export declare function rememberPasswordKey(encKey: Uint8Array, kdf: PasswordKdf): void;
export declare function sessionPasswordKey(salt: string): Uint8Array | null;
export declare function hasSessionPasswordKey(): boolean;
export declare function forgetPasswordKey(): void;
export declare function sealAccountKey(
  encKey: Uint8Array,
  userId: string,
  accountKey: AccountKey,
): AccountKeyArchive;
export declare function openAccountKey(
  encKey: Uint8Array,
  userId: string,
  archive: AccountKeyArchive,
): Uint8Array | null;
