import { router } from 'expo-router';
import { clearDecoySelection, ensureDecoyScenariosSelected } from '@/session/decoy-data';
import { useAppLockStore } from '@/store/app-lock-store';

/** The PIN opens the real chats, the decoy PIN a made-up set. The stores follow by themselves, the screens here. */

export async function openRealWorld() {
  const { decoyMode, unlock } = useAppLockStore.getState();
  if (decoyMode) closeScreens();
  unlock();
  if (decoyMode) await clearDecoySelection();
}

export async function openDecoyWorld() {
  await ensureDecoyScenariosSelected();
  closeScreens(); // whatever was open belongs to the real chats
  useAppLockStore.getState().enterDecoyMode();
}

function closeScreens() {
  if (router.canDismiss()) router.dismissAll();
  router.replace('/chats');
}
