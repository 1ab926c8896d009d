import { useAppLockStore } from '@/store/app-lock-store';
import { useWidePageRedirect } from '@/ui/wide-layout';
import { SpacesPage } from './visibility/spaces-page';

export function SpacesScreen() {
  const decoyMode = useAppLockStore((state) => state.decoyMode);
  // Nothing that the page has loaded may outlive the change to the made-up chats.
  return useWidePageRedirect('spaces') ? null : <SpacesPage key={String(decoyMode)} />;
}
