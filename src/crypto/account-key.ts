export interface AccountKey {
  keyVersion: number;
  kid: string;
  key: Uint8Array;
}
export interface PasswordBackupStatus {
  supported: boolean;
  enabled: boolean;
}
export declare function getAccountKey(): Promise<AccountKey | null>;
export declare function getAccountKeyById(kid: string): Promise<AccountKey | null>;
export declare function getAccountKeyVersion(keyVersion: number): Promise<AccountKey | null>;
export declare function getPasswordBackupStatus(): Promise<PasswordBackupStatus>;
export declare function backUpAccountKeyNow(): Promise<boolean>;
export declare function serviceAccountKeyRequest(): Promise<void>;
