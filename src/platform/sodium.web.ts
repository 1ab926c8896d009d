import type { NativeSodium } from './sodium-types';

export type { NativeSodium } from './sodium-types';

/** A page has no native library: the portable implementation serves. */
export const nativeSodium: NativeSodium | null = null;
