import type { NativePushModule } from './native-push';

export const nativePushModule: NativePushModule | null = null;
