import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { CHAT_CHROME_HEADER_HEIGHT } from '@/ui/wide-layout';
import { type ChatOrigin, getParentPost, leaveChat } from '../actions/leave-chat';
import { isCallable, placeCall } from '../actions/place-call';
import { useChatState, useChatView } from '../chat-view';
import { useBotOfChat } from '../people/use-chat-bots';
import { useReturnToTopics } from '../threads/use-topics';
import { ChatTitle } from './chat-title';
import { MenuButton } from './menu-button';

export function ChatHeader({ origin }: { origin: ChatOrigin }) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  return (
    <View style={[styles.header, { height: top + CHAT_CHROME_HEADER_HEIGHT, paddingTop: top }]}>
      <BackButton origin={origin} />
      <ChatTitle />
      <CallButton />
      <ThreadsButton />
      <MenuButton />
    </View>
  );
}

function CallButton() {
  const view = useChatView();
  const canCall = useChatState(({ detail }) => detail !== null && isCallable(detail));
  if (!canCall) return null;
  return <IconButton icon="phone" hitSlop={10} label="Позвонить" onPress={() => placeCall(view, 'AUDIO')} />;
}

/** For bots whose threads are displayed beside the chat. */
function ThreadsButton() {
  const { store } = useChatView();
  const bot = useBotOfChat();
  if (!bot?.threadsEnabled || !bot.threadsSidebarMode) return null;
  return (
    <IconButton
      icon="sidebar"
      size={21}
      hitSlop={10}
      label="Темы"
      onPress={() => store.setState({ isBotThreadPanelOpen: true })}
    />
  );
}

function BackButton({ origin }: { origin: ChatOrigin }) {
  const view = useChatView();
  const hasParent = useChatState((state) => getParentPost(state) !== null);
  const returnToTopics = useReturnToTopics();
  const isCloseButton = view.embedded && !hasParent && !returnToTopics;
  return (
    <IconButton
      icon={isCloseButton ? 'x' : 'chevron-left'}
      size={isCloseButton ? 24 : 28}
      hitSlop={{ top: 12, bottom: 12, left: 8 }}
      label={isCloseButton ? 'Закрыть чат' : 'Назад'}
      onPress={returnToTopics ?? (() => leaveChat(view, origin))}
    />
  );
}

const useStyles = makeStyles((colors) => ({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 12,
    borderBottomWidth: 1,
    borderBottomColor: colors.border,
    backgroundColor: colors.surface,
  },
}));
