import { lazyValue } from '@/ui/lazy-component';

/** Large tables that no chat waits for: emoji are text until their image is available. */

export const lazyReactionImages = lazyValue(() => import('./reaction-images'));

export const lazyEmojiImages = lazyValue(async () => (await import('../noto-images')).LOCAL_NOTO_EMOJI);
