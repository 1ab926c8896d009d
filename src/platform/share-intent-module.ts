import { requireOptionalNativeModule } from 'expo';
import { receivedShares } from './received-shares';
import type { ShareIntentModule } from './share-intent-types';

/** The app's native module for the system's share sheet, or its replacement in a build without it. */
export const shareIntentModule =
  requireOptionalNativeModule<ShareIntentModule>('ShareIntent') ?? receivedShares;
