import type { ShareIntentModule } from './share-intent-types';

export const shareIntentModule: ShareIntentModule | null = null;
