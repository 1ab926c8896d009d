import { useGlobalSearchParams, usePathname, useRouter } from 'expo-router';
import { useEffect, useEffectEvent } from 'react';
import { onChatsVanished } from '@/store/conversation-list-store';
import { useWidePaneStore } from '@/store/layout-store';
import { useSpacesStore } from '@/store/spaces-store';

/** Closes the chat or page that is open when its space leaves the device. */
export function useVanishedPlaces() {
  const router = useRouter();
  const path = usePathname();
  const params = useGlobalSearchParams<{ spaceId?: string }>();

  const close = useEffectEvent((chats: ReadonlySet<string>) => {
    const pane = useWidePaneStore.getState();
    if (pane.chatId && chats.has(pane.chatId)) pane.clear();
    const { spaces } = useSpacesStore.getState();
    const isOfGoneSpace =
      path.startsWith('/space/') && params.spaceId && !spaces.some(({ id }) => id === params.spaceId);
    const showsGoneChat = Object.values(params).some((value) => chats.has(String(value)));
    if (isOfGoneSpace || showsGoneChat) router.dismissTo('/chats');
  });
  useEffect(() => onChatsVanished(close), []);
}
