import { requireOptionalNativeModule } from 'expo';
import type { HomeShortcutModule } from './home-shortcut-types';

/** Null in a build without it. */
export const homeShortcut = requireOptionalNativeModule<HomeShortcutModule>('HomeShortcut');
