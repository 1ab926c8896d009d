/** Large tables that no chat waits for: emoji are text until their image is available. */
import { lazyValue } from '@/ui/lazy-component';

export const lazyReactionImages = lazyValue(() => import('./reaction-images'));

export const lazyEmojiImages = lazyValue(async () => (await import('../noto-images')).LOCAL_NOTO_EMOJI);
