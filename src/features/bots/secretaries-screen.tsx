import { useAppLockStore } from '@/store/app-lock-store';
import { useWidePageRedirect } from '@/ui/wide-layout';
import { SecretariesPage } from './assistants/secretaries-page';

export function SecretariesScreen() {
  const isDecoyMode = useAppLockStore((state) => state.decoyMode);
  // The key discards an open choice when the app switches to the decoy chats.
  return useWidePageRedirect('secretaries') ? null : <SecretariesPage key={String(isDecoyMode)} />;
}
