import type { HomeShortcutModule } from './home-shortcut-types';

export const homeShortcut: HomeShortcutModule | null = null;
