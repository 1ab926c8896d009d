import { useGlobalSearchParams, useRouter } from 'expo-router';
import { useEffect, useEffectEvent } from 'react';
import { songRefOf } from '@/features/media/playback/song-refs';
import { closeMiniApp } from '@/features/mini-app-launch/close-mini-app';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { onChatsRemoved, useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useWidePaneStore } from '@/store/layout-store';
import { useMiniAppStore } from '@/store/mini-app-store';
import { useSpacesStore } from '@/store/spaces-store';
import { useImageViewerStore, useVideoViewerStore } from '@/store/viewer-stores';

/**
 * Closes the screens, viewers, players and minimised mini apps of removed chats and spaces, and those of the
 * hidden chats when they are hidden again.
 */
export function useCloseRemovedChats() {
  const router = useRouter();
  const params = useGlobalSearchParams<{ spaceId?: string }>();

  const close = useEffectEvent((chatIds: ReadonlySet<string>) => {
    const { spaces } = useSpacesStore.getState();
    const pane = useWidePaneStore.getState();
    const isInPane = pane.chatId !== null && chatIds.has(pane.chatId);
    const isInRoute = Object.values(params).some((value) => chatIds.has(String(value)));
    const isOfRemovedSpace = params.spaceId && !spaces.some(({ id }) => id === params.spaceId);
    if (isInPane) pane.clear();
    if (isInRoute || isOfRemovedSpace) router.dismissTo('/chats');

    const { session, playlistSource, playingAttachmentId, order, dismiss } = useAudioPlaybackStore.getState();
    const playingChatId = session && songRefOf(session.attachmentId)?.conversationId;
    const isPlayingFromThem = [playingChatId, playlistSource].some((chatId) => chatId && chatIds.has(chatId));
    if (isPlayingFromThem) dismiss();
    const { entries, activeId, minimized } = useMiniAppStore.getState();
    for (const { sessionId, chatId } of entries.map((entry) => entry.session)) {
      const isInFront = sessionId === activeId && !minimized;
      if (chatId && chatIds.has(chatId) && !isInFront) void closeMiniApp(sessionId);
    }
    const isDisplayed = isInPane || isInRoute;
    if (!isDisplayed) return;
    // `order` is the displayed chat's audio.
    if (playingAttachmentId && order.includes(playingAttachmentId)) dismiss();
    useImageViewerStore.getState().close();
    useVideoViewerStore.getState().close();
  });
  useEffect(() => onChatsRemoved(close), []);
  useEffect(
    () =>
      useHiddenChatsStore.subscribe(({ revealed }, previous) => {
        if (previous.revealed && !revealed) close(useConversationListStore.getState().secretIds);
      }),
    [],
  );

  // A URL or the browser's back button may lead to a hidden chat later.
  const areHidden = useHiddenChatsStore((state) => !state.revealed);
  const hasHiddenChatParam = useConversationListStore(({ secretIds }) =>
    Object.values(params).some((value) => secretIds.has(String(value))),
  );
  useEffect(() => {
    if (areHidden && hasHiddenChatParam) router.dismissTo('/chats');
  }, [areHidden, hasHiddenChatParam, router]);
}
