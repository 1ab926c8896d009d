import { useAppLockStore } from '@/store/app-lock-store';
import { useWidePageRedirect } from '@/ui/wide-layout';
import { SpacesPage } from './visibility/spaces-page';

export function SpacesScreen() {
  const isDecoyMode = useAppLockStore((state) => state.decoyMode);
  // Remounts when the app switches to the decoy chats, so that nothing the page has loaded survives.
  return useWidePageRedirect('spaces') ? null : <SpacesPage key={String(isDecoyMode)} />;
}
