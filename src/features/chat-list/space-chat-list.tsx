import { useRouter } from 'expo-router';
import { type ReactNode, useEffect, useState } from 'react';
import { View } from 'react-native';
import Animated from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { LocalConversationRecord } from '@/storage/types';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { swipedListStyle } from '@/ui/horizontal-swipe-props';
import { ListNotice } from '@/ui/list-notice';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import type { ScrollAwayHeader } from '@/ui/scroll-away-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { type ListFolder, useWideLayout, useWidePaneStore } from '@/ui/wide-layout';
import { ChatListItem, createGetItemLayout, SEPARATOR_HEIGHT } from './chat-row';
import { LazyDiscover } from './discover/lazy-discover';
import { ArchiveRow, SecretFolderRow } from './folder-rows';
import { useArchivedNames } from './use-archived-names';

const INITIAL_ROWS = 12;

interface SpaceChatListProps {
  spaceId: string;
  conversations: LocalConversationRecord[];
  onOpenChat(chat: LocalConversationRecord): void;
  onLongPressRow(chat: LocalConversationRecord, pageY: number): void;
  selectedChatId: string | null;
  topInset: number;
  /** Set only for the visible list. */
  scrollHandler?: ScrollAwayHeader['scrollHandler'];
  /** Reports the offset at which scrolling stopped, and 0 on unmount. */
  onScrollStop(spaceId: string, offset: number): void;
}

/** The chats of a space, below its archive and hidden folder. */
export function SpaceChatList(props: SpaceChatListProps) {
  const { spaceId, conversations, onOpenChat, onLongPressRow, selectedChatId, topInset, onScrollStop } =
    props;
  const { bottom } = useSafeAreaInsets();
  const [listHeight, setListHeight] = useState(0);
  const [contentHeight, setContentHeight] = useState(0);
  const [foldersHeight, setFoldersHeight] = useState(0);
  const [isEndNear, setEndNear] = useState(false);
  const showsFooter = isEndNear || conversations.length < INITIAL_ROWS;
  const isMeasured = listHeight > 0 && contentHeight > 0;
  const fitsWithoutScrolling = isMeasured && contentHeight <= listHeight;
  useEffect(() => () => onScrollStop(spaceId, 0), [onScrollStop, spaceId]);
  const reportScrollStop = (event: { nativeEvent: { contentOffset: { y: number } } }) =>
    onScrollStop(spaceId, event.nativeEvent.contentOffset.y);

  return (
    <Animated.FlatList
      style={swipedListStyle}
      data={conversations}
      keyExtractor={(chat) => chat.conversationId}
      renderItem={({ item }) => (
        <ChatListItem
          conversation={item}
          onPress={onOpenChat}
          onLongPress={onLongPressRow}
          selected={item.conversationId === selectedChatId}
          acceptFileDrop
        />
      )}
      getItemLayout={createGetItemLayout(topInset + foldersHeight)}
      ItemSeparatorComponent={Separator}
      ListHeaderComponent={
        <>
          {/* Not a padding of the list: when that changes, browsers move the chats in view. */}
          <View style={{ height: topInset }} />
          <View onLayout={({ nativeEvent }) => setFoldersHeight(nativeEvent.layout.height)}>
            <Folders spaceId={spaceId} />
          </View>
        </>
      }
      ListEmptyComponent={<EmptyList />}
      ListFooterComponent={showsFooter ? <LazyDiscover spaceId={spaceId} /> : undefined}
      contentContainerStyle={{ paddingBottom: bottom }}
      scrollIndicatorInsets={{ top: topInset }}
      onEndReached={() => setEndNear(true)}
      onEndReachedThreshold={1}
      initialNumToRender={INITIAL_ROWS}
      maxToRenderPerBatch={8}
      windowSize={7}
      showsVerticalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      scrollEnabled={!fitsWithoutScrolling}
      onLayout={({ nativeEvent }) => setListHeight(nativeEvent.layout.height)}
      onContentSizeChange={(_width, height) => setContentHeight(height)}
      onScroll={props.scrollHandler}
      scrollEventThrottle={16}
      onScrollEndDrag={reportScrollStop}
      onMomentumScrollEnd={reportScrollStop}
    />
  );
}

export function Separator() {
  return <View style={useStyles().separator} />;
}

function EmptyList() {
  const styles = useStyles();
  const hasChats = useConversationListStore((state) => state.conversations.length > 0);
  const isComplete = useConversationListStore((state) => state.isComplete);
  if (!isComplete) return <LoadingPlaceholder style={styles.loading} />;
  return (
    <ListNotice>
      {hasChats
        ? 'В этом пространстве пока нет чатов'
        : 'Пока нет ни одного чата — найдите человека по email или username выше'}
    </ListNotice>
  );
}

function Folders({ spaceId }: { spaceId: string }): ReactNode {
  const openFolder = useOpenFolder();
  const isRevealed = useHiddenChatsStore((state) => state.revealed);
  const secretCount = useConversationListStore((state) => state.secretCountBySpace[spaceId] ?? 0);
  const secretUnread = useConversationListStore((state) => state.secretUnreadBySpace[spaceId] ?? 0);
  const archivedCount = useConversationListStore((state) => state.archivedCountBySpace[spaceId] ?? 0);
  const archivedUnread = useConversationListStore((state) => state.archivedUnreadBySpace[spaceId] ?? 0);
  const names = useArchivedNames(spaceId);
  return (
    <>
      {isRevealed ? (
        <SecretFolderRow count={secretCount} unread={secretUnread} onPress={() => openFolder('secret')} />
      ) : null}
      {archivedCount > 0 ? (
        <ArchiveRow names={names} unread={archivedUnread} onPress={() => openFolder('archived')} />
      ) : null}
    </>
  );
}

function useOpenFolder() {
  const router = useRouter();
  const isWide = useWideLayout();
  return (folder: ListFolder) => {
    if (isWide) useWidePaneStore.getState().setListFolder(folder);
    else router.push(`/chats/${folder}`);
  };
}

const useStyles = makeStyles((colors) => ({
  separator: { height: SEPARATOR_HEIGHT, marginLeft: 80, backgroundColor: colors.border },
  loading: { paddingVertical: 48 },
}));
