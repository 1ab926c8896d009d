import { useEffect } from 'react';
import { View } from 'react-native';
import { BotThreadBar } from '@/features/bots/threads/bot-thread-bar';
import { BotThreadsPanel } from '@/features/bots/threads/bot-threads-panel';
import { useBotThreadActions } from '@/features/bots/threads/use-bot-thread-actions';
import { useBotThreads } from '@/features/bots/threads/use-bot-threads';
import { useMessageStore } from '@/store/message-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { botOf, useBotOfChat } from '../bots/use-chat-bots';
import { useChatState, useChatView } from '../contract';
import { openChatMenu } from '../header/menu-button';
import { chooseBotThread } from './choose-topic';
import { lastMessages, textsByThread } from './thread-figures';
import type { ShownThreads } from './topic-view';
import { useThreadFigures } from './use-thread-figures';

/** The way through the threads of a bot: a bar over the messages, or a panel that the header opens. */
export function BotThreadNavigation({ shown }: { shown: ShownThreads }) {
  const styles = useStyles();
  const view = useChatView();
  const { chatId, store } = view;
  const bot = useBotOfChat();
  const user = useChatState(({ detail }) => botOf(detail));
  const isPanelOpen = useChatState((state) => state.botThreadsOpen);
  const { rows, unread, lastActivity } = useThreadFigures(shown);
  const idsInMessages = [...new Set(rows.flatMap(({ threadId }) => threadId ?? []))];
  const list = useBotThreads(user?.id ?? null, chatId, true, idsInMessages);

  const selectedThreadId = shown.isByTopic ? shown.view : null;
  const select = (threadId: string | null) => chooseBotThread(view, threadId);
  // The server deletes the messages of a thread with it, for both sides.
  const dropMessages = (threadId: string) => {
    const deletedAt = new Date().toISOString();
    for (const { messageId, isDeleted, threadId: own } of rows) {
      if (own !== threadId || !messageId || isDeleted) continue;
      void useMessageStore.getState().handleIncomingDeleted({ conversationId: chatId, messageId, deletedAt });
    }
  };
  const actions = useBotThreadActions(list, selectedThreadId, select, dropMessages);
  const shared = {
    ...{ threads: list.threads, selectedThreadId, unread },
    onSelect: select,
    onThreadLongPress: actions.openActions,
  };

  const { refresh } = list;
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever opens the panel wants to see what there is now
  useEffect(() => {
    if (isPanelOpen) void refresh();
  }, [isPanelOpen]);

  if (bot?.threadsSidebarMode) {
    return (
      <BotThreadsPanel
        {...shared}
        visible={isPanelOpen}
        onClose={() => store.setState({ botThreadsOpen: false })}
        botName={user?.displayName?.trim() || user?.username || 'Бот'}
        onNewTopic={bot.usersCanCreateThreads === false ? undefined : () => select(null)}
        lastMessages={isPanelOpen ? lastMessages(rows, list.threads, () => undefined) : {}}
        threadTexts={isPanelOpen ? textsByThread(rows) : {}}
        onOpenMenu={() => openChatMenu(view)}
        overlay={actions.element}
      />
    );
  }
  return (
    <View style={styles.place}>
      <View style={styles.bar}>
        <BotThreadBar {...shared} lastActivity={lastActivity} />
      </View>
      {actions.element}
    </View>
  );
}

const useStyles = makeStyles(() => ({
  place: { height: 0, zIndex: 10 },
  bar: { position: 'absolute', top: 0, left: 0, right: 0 },
}));
