import type { NativeSodium } from './sodium-types';

export type { NativeSodium } from './sodium-types';

/** Pages have no native library and use the portable implementation. */
export const nativeSodium: NativeSodium | null = null;
