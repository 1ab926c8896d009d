import type { StoreUpdate } from './store-update';

export type { StoreUpdate, StoreUpdateDetails } from './store-update';

export const storeUpdate: StoreUpdate | null = null;
