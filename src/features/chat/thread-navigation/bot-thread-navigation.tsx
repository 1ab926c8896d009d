import { type ComponentProps, type ReactNode, useEffect } from 'react';
import { View } from 'react-native';
import { useSharedValue, withTiming } from 'react-native-reanimated';
import { BotThreadBar } from '@/features/bots/threads/bot-thread-bar';
import { BotThreadRail } from '@/features/bots/threads/bot-thread-rail';
import { BotThreadsPanel } from '@/features/bots/threads/bot-threads-panel';
import { useBotThreadsLayoutStore } from '@/features/bots/threads/layout-store';
import { BOT_THREAD_RAIL_ROOM } from '@/features/bots/threads/thread-view-props';
import { useBotThreadActions } from '@/features/bots/threads/use-bot-thread-actions';
import { useBotThreads } from '@/features/bots/threads/use-bot-threads';
import { TOPIC_COLUMN_WIDTH } from '@/features/groups/topics/group-topic-list';
import { useMessageStore } from '@/store/message-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { usePlayerInset } from '../bars/player-inset';
import { SideWidthContext } from '../bubble/bubble-width';
import { useChatState, useChatView } from '../chat-view';
import { openChatMenu } from '../header/menu-button';
import { botOf, useBotOfChat } from '../people/use-chat-bots';
import { chooseBotThread } from '../threads/choose-topic';
import { getLastMessages, groupTextsByThread } from '../threads/thread-stats';
import type { ShownThreads } from '../threads/topic-view';
import { useThreadStats } from '../threads/use-thread-stats';
import { useTopics } from '../threads/use-topics';
import { useThreadNavigationPosition } from './thread-navigation-position';

const EDGE_GAP = 8;
const HIDE_MS = 160;
const SHOW_MS = 220;

interface BotThreadLayoutProps {
  /** Null in chats without threads. The children keep their state when the threads load. */
  threads: ShownThreads | null;
  children: ReactNode;
}

/** The messages, with the navigation between the threads of a bot. */
export function BotThreadLayout({ threads, children }: BotThreadLayoutProps) {
  const styles = useStyles();
  const railWidth = useThreadNavigationPosition() === 'left' ? BOT_THREAD_RAIL_ROOM : 0;
  const columnWidth = useTopics().hasColumn ? TOPIC_COLUMN_WIDTH : 0;
  useEffect(() => useBotThreadsLayoutStore.getState().hydrate(), []);
  return (
    <View style={[styles.container, { paddingLeft: railWidth }]}>
      {threads ? <BotThreadNavigation threads={threads} /> : null}
      <SideWidthContext value={railWidth + columnWidth}>{children}</SideWidthContext>
    </View>
  );
}

/** A bar above the messages, a rail to their left, or a panel that the header opens. */
function BotThreadNavigation({ threads }: { threads: ShownThreads }) {
  const view = useChatView();
  const { chatId, store } = view;
  const bot = useBotOfChat();
  const botUser = useChatState(({ detail }) => botOf(detail));
  const isPanelOpen = useChatState((state) => state.isBotThreadPanelOpen);
  const { rows, unread, lastActivity } = useThreadStats(threads);
  const idsInMessages = [...new Set(rows.flatMap((row) => (row.isDeleted ? [] : (row.threadId ?? []))))];
  const botThreads = useBotThreads(botUser?.id ?? null, chatId, /* enabled */ true, idsInMessages);

  const selectedThreadId = threads.isByTopic ? threads.view : null;
  const select = (threadId: string | null) => chooseBotThread(view, threadId);
  // The server deletes the messages of a thread along with it, for both sides.
  const markMessagesDeleted = (threadId: string) => {
    const deletedAt = new Date().toISOString();
    for (const { messageId, isDeleted, threadId: rowThreadId } of rows) {
      if (rowThreadId !== threadId || !messageId || isDeleted) continue;
      void useMessageStore.getState().handleIncomingDeleted({ conversationId: chatId, messageId, deletedAt });
    }
  };
  const actions = useBotThreadActions(botThreads, selectedThreadId, select, markMessagesDeleted);
  const sharedProps = {
    threads: botThreads.threads,
    selectedThreadId,
    unread,
    onSelect: select,
    onThreadLongPress: actions.openActions,
  };

  const { refresh } = botThreads;
  // biome-ignore lint/correctness/useExhaustiveDependencies: refreshes each time the panel opens
  useEffect(() => {
    if (isPanelOpen) void refresh();
  }, [isPanelOpen]);

  if (bot?.threadsSidebarMode) {
    return (
      <BotThreadsPanel
        {...sharedProps}
        visible={isPanelOpen}
        onClose={() => store.setState({ isBotThreadPanelOpen: false })}
        botName={botUser?.displayName?.trim() || botUser?.username || 'Бот'}
        onNewTopic={bot.usersCanCreateThreads === false ? undefined : () => select(null)}
        lastMessages={isPanelOpen ? getLastMessages(rows, botThreads.threads, () => undefined) : {}}
        threadTexts={isPanelOpen ? groupTextsByThread(rows) : {}}
        onOpenMenu={() => openChatMenu(view)}
        overlay={actions.element}
      />
    );
  }
  return (
    <>
      <FloatingThreads {...sharedProps} lastActivity={lastActivity} canCreate={threads.canCreate} />
      {actions.element}
    </>
  );
}

type FloatingThreadsProps = Omit<ComponentProps<typeof BotThreadRail>, 'onSwitchToTop' | 'hidden' | 'style'>;

function FloatingThreads({ canCreate, ...sharedProps }: FloatingThreadsProps) {
  const styles = useStyles();
  const top = usePlayerInset();
  const composerHeight = useChatState((state) => state.composerHeight);
  const position = useThreadNavigationPosition();
  const hidden = useHiddenWhileScrolling();
  const { setLayout } = useBotThreadsLayoutStore.getState();
  if (position === 'left') {
    return (
      <BotThreadRail
        {...sharedProps}
        canCreate={canCreate}
        hidden={hidden}
        style={[styles.rail, { top: top + EDGE_GAP, bottom: composerHeight + EDGE_GAP }]}
        onSwitchToTop={() => setLayout('top')}
      />
    );
  }
  if (!position) return null;
  return (
    <View style={[styles.bar, { top }]}>
      <BotThreadBar {...sharedProps} onSwitchToLeft={() => setLayout('left')} />
    </View>
  );
}

/** Returns an animated value: 1 hides the rail while the messages are scrolling, 0 shows it. */
function useHiddenWhileScrolling() {
  const isScrolling = useChatState((state) => state.isScrolling);
  const hidden = useSharedValue(0);
  useEffect(() => {
    hidden.set(withTiming(isScrolling ? 1 : 0, { duration: isScrolling ? HIDE_MS : SHOW_MS }));
  }, [hidden, isScrolling]);
  return hidden;
}

const useStyles = makeStyles(() => ({
  container: { flex: 1 },
  bar: { position: 'absolute', left: 0, right: 0, zIndex: 10 },
  rail: { zIndex: 10 },
}));
