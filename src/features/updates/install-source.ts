import { storeUpdate } from '@/platform/store-update';
import { settings } from '@/settings';

export type AppStore = 'play' | 'rustore';

const STORES: Record<string, AppStore> = { 'com.android.vending': 'play', 'ru.vk.store': 'rustore' };

/** Returns the store that installed this app. */
export function getAppStore(): AppStore | null {
  return STORES[storeUpdate?.getInstallSource() ?? ''] ?? null;
}

export const APP_STORES: Record<AppStore, { name: string; page: string }> = {
  play: { name: 'Google Play', page: settings.googlePlayUrl },
  rustore: { name: 'RuStore', page: settings.ruStoreUrl },
};
