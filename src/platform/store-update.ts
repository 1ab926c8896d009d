import { requireOptionalNativeModule } from 'expo';

export interface StoreUpdateDetails {
  versionName: string;
  versionCode: number;
  sizeBytes: number;
}

/** The stores of Android as the app's own module reaches them. */
export interface StoreUpdate {
  /** The package that installed this app. */
  getInstallSource(): string | null;
  checkPlayUpdate(): Promise<boolean>;
  checkRuStoreUpdate(): Promise<boolean>;
  getPlayUpdateDetails?(): Promise<StoreUpdateDetails | null>;
  getRuStoreUpdateDetails?(): Promise<StoreUpdateDetails | null>;
  /** True when the store's own update went ahead. */
  startPlayUpdate(): Promise<boolean>;
  startRuStoreUpdate(): Promise<boolean>;
  /** True when the store asked for its review within the app. */
  requestPlayReview?(): Promise<boolean>;
  requestRuStoreReview?(): Promise<boolean>;
}

/** Null in builds without it. */
export const storeUpdate = requireOptionalNativeModule<StoreUpdate>('StoreUpdate');
