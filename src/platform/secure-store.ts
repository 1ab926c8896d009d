import * as SecureStore from 'expo-secure-store';
import type { StartupSettingKey } from './startup-settings';
import { retryAfterStorageCleanup } from './storage-cleanup';

export function getItem(name: string): Promise<string | null> {
  return SecureStore.getItemAsync(name);
}

export function setItem(name: string, value: string): Promise<void> {
  return retryAfterStorageCleanup(() => SecureStore.setItemAsync(name, value));
}

export function deleteItem(name: string): Promise<void> {
  // Deleting takes space, too: the system rewrites all other entries.
  return retryAfterStorageCleanup(() => SecureStore.deleteItemAsync(name));
}

/** Browsers can read only these entries synchronously. */
export function getItemSync(name: StartupSettingKey): string | null {
  return SecureStore.getItem(name);
}

/** Reports which entry another tab has changed. Phones have no tabs. */
export function onSecureItemChange(_listener: (name: string) => void): () => void {
  return () => {};
}
