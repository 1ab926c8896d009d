import { useAppLockStore } from '@/store/app-lock-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useSpacesStore } from '@/store/spaces-store';
import { useThemeStore } from '@/store/theme-store';
import { lazyComponent, NoFallback } from '@/ui/lazy-component';

const Discover = lazyComponent(() => import('./discover').then((file) => file.Discover), NoFallback);

/** The suggestions below the chats of the active space. Fetches nothing until the chats have loaded. */
export function LazyDiscover({ spaceId }: { spaceId: string }) {
  const isActive = useSpacesStore((state) => state.activeSpaceId === spaceId);
  const isEnabled = useThemeStore((state) => state.discoverEnabled);
  const hasChats = useConversationListStore((state) => state.isComplete);
  const isDecoy = useAppLockStore((state) => state.decoyMode);
  return isActive && isEnabled && hasChats && !isDecoy ? <Discover spaceId={spaceId} /> : null;
}
