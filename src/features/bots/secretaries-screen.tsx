import { useAppLockStore } from '@/store/app-lock-store';
import { useWidePageRedirect } from '@/ui/wide-layout';
import { SecretariesPage } from './assistants/secretaries-page';

export function SecretariesScreen() {
  const decoyMode = useAppLockStore((state) => state.decoyMode);
  // An open choice may not outlive the change to the made-up chats.
  return useWidePageRedirect('secretaries') ? null : <SecretariesPage key={String(decoyMode)} />;
}
