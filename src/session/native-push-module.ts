import { requireOptionalNativeModule } from 'expo';
import type { NativePushModule } from './native-push-module-type';

/** The app's own push and call module; null in a build without it. */
export const nativePushModule = requireOptionalNativeModule<NativePushModule>('NativePush');
