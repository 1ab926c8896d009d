import { requireOptionalNativeModule } from 'expo';

export interface StoreUpdateDetails {
  versionName: string;
  versionCode: number;
  sizeBytes: number;
}

/** Access to Android's app stores through the app's native module. */
export interface StoreUpdate {
  /** The package that installed this app. */
  getInstallSource(): string | null;
  checkPlayUpdate(): Promise<boolean>;
  checkRuStoreUpdate(): Promise<boolean>;
  getPlayUpdateDetails?(): Promise<StoreUpdateDetails | null>;
  getRuStoreUpdateDetails?(): Promise<StoreUpdateDetails | null>;
  /** Returns true if the store has started the update. */
  startPlayUpdate(): Promise<boolean>;
  startRuStoreUpdate(): Promise<boolean>;
  /** Returns true if the store asked for a review inside the app. */
  requestPlayReview?(): Promise<boolean>;
  requestRuStoreReview?(): Promise<boolean>;
}

/** Null in builds without the module. */
export const storeUpdate = requireOptionalNativeModule<StoreUpdate>('StoreUpdate');
