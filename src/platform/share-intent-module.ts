import { requireOptionalNativeModule } from 'expo';
import type { ShareIntentModule } from './share-intent-types';

/** The app's own module for the system's share sheet; null in a build without it. */
export const shareIntentModule = requireOptionalNativeModule<ShareIntentModule>('ShareIntent');
