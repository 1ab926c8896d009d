import Feather from '@expo/vector-icons/Feather';
import { Pressable, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useCallBarOffset } from '@/features/calls/minimized-call';
import { hitArea } from '@/ui/hit-area';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CHAT_CHROME_HEADER_HEIGHT } from '@/ui/wide-layout';
import { type ChatOrigin, leaveChat, parentPlace } from '../actions/leave-chat';
import { isWithPerson, placeCall } from '../actions/place-call';
import { useBotOfChat } from '../bots/use-chat-bots';
import { useChatState, useChatView } from '../contract';
import { useReturnToTopics } from '../threads/use-topics';
import { ChatTitle } from './chat-title';
import { MenuButton } from './menu-button';

export function ChatHeader({ origin }: { origin: ChatOrigin }) {
  const styles = useStyles();
  const top = useSafeAreaInsets().top + useCallBarOffset();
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
  const { colors } = useTheme();
  const view = useChatView();
  const canCall = useChatState(({ detail }) => detail !== null && isWithPerson(detail));
  if (!canCall) return null;
  return (
    <Pressable
      {...hitArea(10)}
      accessibilityRole="button"
      accessibilityLabel="Позвонить"
      onPress={() => placeCall(view, 'AUDIO')}
    >
      <Feather name="phone" size={20} color={colors.text} />
    </Pressable>
  );
}

/** For bots that want their threads beside the chat. */
function ThreadsButton() {
  const { colors } = useTheme();
  const { store } = useChatView();
  const bot = useBotOfChat();
  if (!bot?.threadsEnabled || !bot.threadsSidebarMode) return null;
  return (
    <Pressable
      {...hitArea(10)}
      accessibilityRole="button"
      accessibilityLabel="Темы"
      onPress={() => store.setState({ botThreadsOpen: true })}
    >
      <Feather name="sidebar" size={21} color={colors.text} />
    </Pressable>
  );
}

function BackButton({ origin }: { origin: ChatOrigin }) {
  const { colors } = useTheme();
  const view = useChatView();
  const hasParent = useChatState((state) => parentPlace(state) !== null);
  const returnToTopics = useReturnToTopics();
  const closes = view.embedded && !hasParent;
  return (
    <Pressable
      {...hitArea({ top: 12, bottom: 12, left: 8 })}
      accessibilityRole="button"
      accessibilityLabel={closes ? 'Закрыть чат' : 'Назад'}
      onPress={returnToTopics ?? (() => leaveChat(view, origin))}
    >
      <Feather name={closes ? 'x' : 'chevron-left'} size={closes ? 24 : 28} color={colors.text} />
    </Pressable>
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
