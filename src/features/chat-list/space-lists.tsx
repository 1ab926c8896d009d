import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { ActivityIndicator, useWindowDimensions } from 'react-native';
import { spaceIdOf } from '@/model/spaces';
import type { LocalConversationRecord } from '@/storage/types';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useSpacesStore } from '@/store/spaces-store';
import { PageCarousel, useCarousel } from '@/ui/page-carousel';
import type { ScrollAwayHeader } from '@/ui/scroll-away-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useStableCallback } from '@/ui/use-stable-callback';
import { useWideChatListWidth, useWideLayout, useWidePaneStore } from '@/ui/wide-layout';
import { SpaceChatList } from './space-chat-list';

type Chat = LocalConversationRecord;

export type SpaceCarousel = ReturnType<typeof useSpaceCarousel>;

/** Keeps the visible list and the active space in sync. */
export function useSpaceCarousel(focused: boolean, header: ScrollAwayHeader) {
  const isWide = useWideLayout();
  const windowWidth = useWindowDimensions().width;
  const listWidth = useWideChatListWidth();
  const [measuredWidth, setWidth] = useState<number | null>(null);
  const width = measuredWidth ?? (isWide ? listWidth : windowWidth);
  const spaces = useSpacesStore((state) => state.spaces);
  const activeSpaceId = useSpacesStore((state) => state.activeSpaceId);
  const scrollOffsets = useRef(new Map<string, number>());
  const order = spaces.map(({ id }) => id);
  const carousel = useCarousel({
    order,
    activeId: activeSpaceId,
    onChoose: (spaceId) => useSpacesStore.getState().setActiveSpace(spaceId),
    width,
    focused,
  });

  const { resnap } = carousel;
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs each time the tab becomes visible
  useEffect(() => {
    if (focused) resnap();
  }, [focused]);

  // Moves the search row to match the scroll offset of the new space's list. The previous list's offset is
  // saved in the layout phase, because a list that unmounts with this change reports 0 afterwards.
  const { reset, getOffset } = header;
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once per change of space
  useLayoutEffect(() => {
    const offsets = scrollOffsets.current;
    reset(offsets.get(activeSpaceId));
    // Browsers do not report when scrolling stops.
    return () => void offsets.set(activeSpaceId, getOffset());
  }, [activeSpaceId]);
  const onScrollStop = useCallback((spaceId: string, offset: number) => {
    scrollOffsets.current.set(spaceId, offset);
  }, []);
  return { ...carousel, setWidth, onScrollStop, activeSpaceId };
}

interface SpaceListsProps {
  carousel: SpaceCarousel;
  header: ScrollAwayHeader;
  onOpenChat(chat: Chat): void;
  onLongPressRow(chat: Chat, pageY: number): void;
}

/** The chat lists of the spaces, side by side. */
export function SpaceLists({ carousel, header, onOpenChat, onLongPressRow }: SpaceListsProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  // Wait for the space chips above the chats: arriving later, they would push the chats down.
  const hasSpaces = useSpacesStore((state) => state.isLoaded);
  const hasChats = useConversationListStore(
    (state) => !state.isLoadingInitial || state.conversations.length > 0,
  );
  const selectedChatId = useWidePaneStore((state) => state.chatId);
  const bySpace = useChatsBySpace();
  const openChat = useStableCallback(onOpenChat);
  const openMenu = useStableCallback(onLongPressRow);
  if (!hasSpaces || !hasChats) {
    return (
      <ActivityIndicator style={[styles.loading, { paddingTop: header.height }]} color={colors.accent} />
    );
  }
  return (
    <PageCarousel
      carousel={carousel}
      renderPage={(spaceId, isShown) => (
        <SpaceChatList
          spaceId={spaceId}
          conversations={bySpace.get(spaceId) ?? EMPTY_CHAT_LIST}
          onOpenChat={openChat}
          onLongPressRow={openMenu}
          selectedChatId={isShown ? selectedChatId : null}
          topInset={header.height}
          scrollHandler={spaceId === carousel.activeSpaceId ? header.scrollHandler : undefined}
          onScrollStop={carousel.onScrollStop}
        />
      )}
    />
  );
}

const EMPTY_CHAT_LIST: Chat[] = [];

function useChatsBySpace(): ReadonlyMap<string, Chat[]> {
  const conversations = useConversationListStore((state) => state.conversations);
  return useMemo(() => {
    const bySpace = new Map<string, Chat[]>();
    for (const chat of conversations) {
      const chats = bySpace.get(spaceIdOf(chat));
      if (chats) chats.push(chat);
      else bySpace.set(spaceIdOf(chat), [chat]);
    }
    return bySpace;
  }, [conversations]);
}

const useStyles = makeStyles((colors) => ({
  loading: { flex: 1, backgroundColor: colors.surface },
}));
