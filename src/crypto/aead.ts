import type { NativeSodium } from '@/platform/sodium';

export declare function getNativeSodium(): NativeSodium | null;
export declare function aeadSeal(
  key: Uint8Array,
  nonce: Uint8Array,
  plaintext: Uint8Array,
  label?: string,
): Uint8Array;
export declare function aeadOpen(
  key: Uint8Array,
  nonce: Uint8Array,
  sealed: Uint8Array,
  label?: string,
): Uint8Array;
