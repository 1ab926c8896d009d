/**
 * The PIN unlocks the real chats, the decoy PIN the decoy chats. The stores switch automatically; this module
 * switches the screens.
 */
import { router } from 'expo-router';
import { onAppStateChange } from '@/platform/app-state';
import { onSecureItemChange } from '@/platform/secure-store';
import { clearDecoySelection, ensureDecoyScenariosSelected } from '@/session/decoy-data';
import { getAppLockDecoyPinHash, SecureVaultKeys } from '@/session/secure-vault';
import { prepareDecoyDb } from '@/storage/local-db';
import { useAppLockStore } from '@/store/app-lock-store';
import { createDevLogger } from '@/tools/dev-logger';
import { combineCleanups } from '@/tools/listeners';

const log = createDevLogger('app-worlds');

export const openRealChats = () => switchToRealChats(useAppLockStore.getState().unlock);

/** Called while the lock screen is shown: the decoy chats must open as fast as the real ones. */
export async function prepareDecoyChats() {
  if (!useAppLockStore.getState().decoyMode && (await getAppLockDecoyPinHash())) prepareDecoyDb();
}

export async function openDecoyChats() {
  await ensureDecoyScenariosSelected();
  closeScreens(); // whatever is open belongs to the real chats
  useAppLockStore.getState().enterDecoyMode();
}

async function switchToRealChats(show: () => void) {
  const { decoyMode } = useAppLockStore.getState();
  if (decoyMode) closeScreens();
  show();
  if (decoyMode) await clearDecoySelection();
}

/** The tabs of a browser lock together, and all show the chats that were unlocked in one of them. */
export function subscribeToOtherTabs(): () => void {
  const sync = () =>
    applyChangeFromOtherTabs().catch((error) =>
      log('following the other tabs failed', { error: String(error) }),
    );
  return combineCleanups(
    onSecureItemChange((name) => {
      if (name === SecureVaultKeys.appLockChange) void sync();
    }),
    onAppStateChange((state) => {
      if (state === 'active') void sync(); // a suspended tab has received no events
    }),
  );
}

async function applyChangeFromOtherTabs() {
  const change = await useAppLockStore.getState().readChangesFromOtherTabs();
  if (!change) return;
  const show = () => useAppLockStore.setState(change);
  if (!change.decoyMode) return switchToRealChats(show);
  await ensureDecoyScenariosSelected();
  if (!useAppLockStore.getState().decoyMode) closeScreens();
  show();
}

function closeScreens() {
  if (router.canDismiss()) router.dismissAll();
  router.replace('/chats');
}
