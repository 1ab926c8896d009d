export interface DeviceKeyPair {
  publicKey: string;
  privateKey: string;
}
export declare function withKeyLock<T>(name: string, task: () => Promise<T>): Promise<T>;
