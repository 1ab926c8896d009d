import { BlurTargetView } from 'expo-blur';
import { useLocalSearchParams } from 'expo-router';
import { useEffect, useLayoutEffect, useState } from 'react';
import { ActivityIndicator, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useTimezone } from '@/core/clock';
import { AudioOverlayStrip } from '@/features/media/playback/audio-strips';
import type { ChatRouteParams } from '@/model/types/timeline';
import { TOPIC_LIST } from '@/store/group-topics-store';
import { useMessageStore } from '@/store/message-store';
import { setPhoneMenuBlurTarget } from '@/store/phone-menu-store';
import { useLayerFocus } from '@/ui/back-press';
import { ConnectionBanner } from '@/ui/connection-banner';
import { ErrorLine } from '@/ui/error-line';
import { useFocusFallback } from '@/ui/focus-recovery';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { ChatWallpaper } from '@/ui/theme/wallpaper';
import type { ChatOrigin } from '../actions/leave-chat';
import { BottomSlot } from '../bars/bottom-slot';
import { useResetComposerHeight } from '../bars/floating-composer';
import { PinnedBanner } from '../bars/pinned-banner';
import { PlayerInset } from '../bars/player-inset';
import { usePinUpdates } from '../bars/use-pins';
import { ChatViewContext, useChatState, useChatView } from '../chat-view';
import { NoticePill } from '../contents/notice-pill';
import { focusComposer } from '../focus-composer';
import { HeaderBlock } from '../header/header-block';
import { useCoveredBottom } from '../keyboard/use-covered-bottom';
import { MessageMenuLayer } from '../message-menu/message-menu-layer';
import { useLoadBots } from '../people/use-chat-bots';
import { useChatPeople } from '../people/use-chat-people';
import { SearchResults } from '../search/search-results';
import { acceptsDroppedFiles, pasteFiles } from '../sends/staging';
import { BotThreadLayout } from '../thread-navigation/bot-thread-navigation';
import { TopicList, TopicTabs } from '../thread-navigation/topic-navigation';
import { useShownBotThreads } from '../threads/bot-threads';
import { chooseTopic } from '../threads/choose-topic';
import { ThreadReadTracker } from '../threads/use-thread-stats';
import { type Topics, useLoadTopics, useTopics } from '../threads/use-topics';
import { Timeline } from '../timeline/timeline';
import { useJumpFromTopicList } from '../timeline/use-jump-from-topic-list';
import { getJumpKey } from '../timeline/use-jumps';
import { ChatPlaylist } from './chat-playlist';
import { DropHint } from './drop-hint';
import { DiscardRecordingDialog, RecordingCover } from './recording-guard';
import { useChatDetail } from './use-chat-detail';
import { useChatFocus, useOpenConversation } from './use-chat-focus';
import { useDiscussionParent } from './use-discussion-parent';
import { useFileDrop } from './use-file-drop';
import { useHardwareBack } from './use-hardware-back';
import { useHiddenChatGuard } from './use-hidden-chat-guard';
import { useLeaveClosedComments } from './use-leave-closed-comments';
import { useOfferUnsentText } from './use-offer-unsent-text';
import { useRefreshViewerActions } from './use-refresh-viewer-actions';
import { useRemoveDeletedMessages } from './use-remove-deleted-messages';
import { useReplyOriginals } from './use-reply-originals';
import { useSharedChatView } from './use-shared-chat-view';
import { useSkipInaccessibleChat } from './use-skip-inaccessible-chat';
import { useSyncAppWithChat } from './use-sync-app-with-chat';

interface ConversationMessageViewProps {
  chatId: string;
  targetMessageId?: string;
  /** A new value repeats the jump to the same message. */
  jumpAt?: string;
  embedded?: boolean;
  startInSearch?: boolean;
  isLeaving?: boolean;
  /** Called once the timeline is at its position, so that the screen can slide in. */
  onInitialPositionReady?(): void;
}

/** A chat: the whole screen on a phone, the right pane of a wide window. */
export function ConversationMessageView(props: ConversationMessageViewProps) {
  const { chatId, embedded = false, startInSearch, targetMessageId: target, jumpAt } = props;
  const view = useSharedChatView({ chatId, embedded, startInSearch }, getJumpKey({ target, jumpAt }));
  return (
    <ChatViewContext value={view}>
      <ChatContent {...props} />
    </ChatViewContext>
  );
}

function ChatContent({
  targetMessageId: target,
  jumpAt,
  embedded,
  isLeaving = false,
  onInitialPositionReady,
}: ConversationMessageViewProps) {
  const styles = useStyles();
  const view = useChatView();
  const { store, chatId } = view;
  useLayoutEffect(() => store.setState({ isLeaving }), [store, isLeaving]);
  const params = useLocalSearchParams<ChatRouteParams>();
  const origin: ChatOrigin = {
    fromPush: !embedded && Boolean(params.fromPush),
    fromFeed: params.from === 'feed',
  };

  useChatDetail();
  useLeaveClosedComments(useDiscussionParent(), origin);
  useOfferUnsentText();
  useSkipInaccessibleChat();
  useOpenConversation(target !== undefined);
  useChatFocus();
  useChatPeople();
  useSyncAppWithChat(origin);
  useReplyOriginals();
  useRemoveDeletedMessages();
  usePinUpdates();
  useLoadBots();
  useHardwareBack(origin);
  const isLocked = useHiddenChatGuard();
  useRefreshViewerActions();
  const { ref: layer, isDragOver } = useFileDrop(isLocked ? null : (files) => void pasteFiles(view, files));
  useLayerFocus(layer, `chat-row-${chatId}`);
  useFocusFallback(layer, () => {
    if (!view.composer || view.store.getState().isRecording) return false;
    focusComposer(view);
    return true;
  });
  useEffect(() => {
    setPhoneMenuBlurTarget(layer);
    return () => setPhoneMenuBlurTarget(null);
  }, [layer]);

  // The layer itself is always rendered, because the hooks above attach listeners to it.
  return (
    <BlurTargetView ref={layer} style={styles.view}>
      {isLocked ? null : (
        <>
          <View style={styles.columns}>
            <TopicColumn />
            <View style={styles.main}>
              <ChatWallpaper />
              <ChatTop origin={origin} />
              <ChatBody target={target} jumpAt={jumpAt} onPositioned={onInitialPositionReady} />
            </View>
          </View>
          <MessageMenuLayer />
          <DiscardRecordingDialog />
          <ChatSheet />
          {isDragOver && acceptsDroppedFiles(view) ? <DropHint /> : null}
        </>
      )}
    </BlurTargetView>
  );
}

const ChatSheet = () => useChatState((state) => state.sheet);

function TopicColumn() {
  const topics = useTopics();
  const hasFailed = useChatState((state) => state.loadError !== null);
  return topics.hasColumn && !hasFailed ? <TopicList topics={topics} compact /> : null;
}

/** The player covers the messages, so that they do not move when playback starts. */
function ChatTop({ origin }: { origin: ChatOrigin }) {
  const [height, setHeight] = useState(0);
  return (
    <>
      <View onLayout={({ nativeEvent }) => setHeight(nativeEvent.layout.height)}>
        <HeaderBlock origin={origin} />
        <ConnectionBanner />
      </View>
      <AudioOverlayStrip top={height} />
      <RecordingCover top={height} />
      <ChatPlaylist />
    </>
  );
}

interface ChatBodyProps {
  target?: string;
  jumpAt?: string;
  onPositioned?(): void;
}

function ChatBody({ target, jumpAt, onPositioned }: ChatBodyProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { chatId } = useChatView();
  const loadError = useChatState((state) => state.loadError);
  const hasDetail = useChatState((state) => state.detail !== null);
  const showsResults = useChatState(({ search }) => Boolean(search?.isListOpen));
  const topics = useTopics();
  const timezone = useTimezone();
  const botThreads = useShownBotThreads();
  const threads = botThreads ?? topics;
  const hasPins = useChatState(({ detail }) => Boolean(detail?.pinnedMessages?.length));
  useLoadTopics();
  const hasTimeline = useMessageStore((state) => state.byConversation[chatId] !== undefined);

  if (loadError) {
    return (
      <View style={styles.centre}>
        <NoticePill text={loadError} isFailure />
      </View>
    );
  }
  if (!hasDetail || !hasTimeline) {
    return (
      <View style={styles.centre}>
        <ActivityIndicator color={colors.accent} />
      </View>
    );
  }
  if (topics.view === TOPIC_LIST && !showsResults) {
    return <TopicListBody topics={topics} target={target} jumpAt={jumpAt} onPositioned={onPositioned} />;
  }
  return (
    <>
      {threads.isEnabled ? <ThreadReadTracker /> : null}
      <PlayerInset onlyMessages={!hasPins && !topics.hasTabs && !showsResults}>
        <PinnedBanner />
        {topics.hasTabs ? <TopicTabs topics={topics} /> : null}
        <BotThreadLayout threads={botThreads}>
          {showsResults ? (
            <SearchResults />
          ) : (
            <Timeline
              key={`${threads.view} ${timezone}`}
              topics={threads}
              target={target}
              jumpAt={jumpAt}
              onPositioned={onPositioned}
            />
          )}
        </BotThreadLayout>
        <ActionError />
      </PlayerInset>
      <BottomSlot />
    </>
  );
}

interface TopicListBodyProps extends ChatBodyProps {
  topics: Topics;
}

/** Lists the topics in place of the messages, unless a particular message was requested. */
function TopicListBody({ topics, target, jumpAt, onPositioned }: TopicListBodyProps) {
  const view = useChatView();
  useJumpFromTopicList({ target, jumpAt }, onPositioned);
  const isSearching = useChatState(({ search }) => search !== null);
  useEffect(() => {
    // Matches are displayed among the messages, each in its own topic.
    if (isSearching) chooseTopic(view, null);
  }, [isSearching, view]);
  // The list of topics shows their newest messages, but a chat loads the history around its first unread one.
  const isDetached = useMessageStore(
    ({ byConversation }) => byConversation[view.chatId]?.hasMoreNewer ?? false,
  );
  useEffect(() => {
    if (isDetached) void useMessageStore.getState().returnToLiveTail(view.context());
  }, [isDetached, view]);
  useResetComposerHeight();
  const { bottom } = useSafeAreaInsets();
  return (
    <PlayerInset>
      <TopicList topics={topics} />
      <ActionError inset={bottom} />
    </PlayerInset>
  );
}

/** The error of the last action. Displayed on top of the messages, because a bar may replace the composer. */
function ActionError({ inset = 0 }) {
  const styles = useStyles();
  const text = useChatState((state) => state.errorLine);
  const coveredBottom = useCoveredBottom();
  return <ErrorLine text={text} style={[styles.errorLine, { bottom: coveredBottom + inset }]} />;
}

const useStyles = makeStyles((colors) => ({
  view: { flex: 1, overflow: 'hidden', backgroundColor: colors.chatBackground },
  columns: { flex: 1, flexDirection: 'row' },
  main: { flex: 1, overflow: 'hidden' },
  centre: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  errorLine: {
    position: 'absolute',
    alignSelf: 'center',
    maxWidth: '92%',
    paddingHorizontal: 12,
    paddingVertical: 4,
    borderRadius: 12,
    backgroundColor: colors.surfaceElevated,
    fontSize: 12,
    lineHeight: 16,
    textAlign: 'center',
  },
}));
