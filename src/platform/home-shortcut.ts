import { requireOptionalNativeModule } from 'expo';
import type { HomeShortcutModule } from './home-shortcut-types';

/** Null in a build without the module. */
export const homeShortcut = requireOptionalNativeModule<HomeShortcutModule>('HomeShortcut');
