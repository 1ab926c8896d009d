import type { NativePushModule } from './native-push-module-type';

export const nativePushModule: NativePushModule | null = null;
