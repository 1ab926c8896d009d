import { requireOptionalNativeModule } from 'expo';
import type { NativePushModule } from './native-push-module-type';

/** The app's native module for pushes and calls; null in a build without it. */
export const nativePushModule = requireOptionalNativeModule<NativePushModule>('NativePush');
