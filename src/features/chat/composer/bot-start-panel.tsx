import Feather from '@expo/vector-icons/Feather';
import { Pressable, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useMessageStore } from '@/store/message-store';
import { Button } from '@/ui/button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { openBotApp, sendBotText } from '../bots/send-to-bot';
import { useChatState, useChatView } from '../chat-view';
import { botOf, useBotOfChat } from '../people/use-chat-bots';
import { filterVisibleRows } from '../rows/visible-rows';
import { useComposerHeight } from './composer-height';

/** Returns whether this is a chat with a bot that has nothing to show yet. */
export function useIsFreshBotChat(): boolean {
  const { chatId } = useChatView();
  const detail = useChatState((state) => state.detail);
  return useMessageStore(({ byConversation }) => {
    const timeline = byConversation[chatId];
    if (!botOf(detail) || !timeline || timeline.isLoadingInitial) return false;
    return !timeline.hasMoreOlder && filterVisibleRows(timeline.rows, detail).length === 0;
  });
}

/** Replaces the composer: the first message to a bot is always the same. */
export function BotStartPanel() {
  const styles = useStyles();
  const { colors } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const { measureProps } = useComposerHeight(0);
  const view = useChatView();
  const botUserId = useChatState(({ detail }) => botOf(detail)?.id);
  const hasApp = Boolean(useBotOfChat()?.mainApp);
  return (
    <View style={{ paddingBottom: bottom }}>
      <View style={styles.panel} {...measureProps}>
        {hasApp && botUserId ? (
          <Pressable
            accessibilityRole="button"
            style={({ pressed }) => [styles.button, styles.app, pressed && styles.pressed]}
            onPress={() => void openBotApp(view, { botUserId, source: 'main' })}
          >
            <Feather name="grid" size={18} color={colors.accent} />
            <Text style={[styles.text, styles.appText]}>Открыть приложение</Text>
          </Pressable>
        ) : null}
        <Button label="Начать" onPress={() => void sendBotText(view, '/start')} />
      </View>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  panel: { width: '100%', maxWidth: 452, alignSelf: 'center', gap: 8, padding: 12, paddingHorizontal: 16 },
  button: {
    flexDirection: 'row',
    minHeight: 48,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    borderRadius: 14,
    backgroundColor: colors.accent,
  },
  app: { borderWidth: 1, borderColor: colors.border, backgroundColor: colors.surfaceElevated },
  pressed: { opacity: 0.7 },
  text: { color: colors.onAccent, fontSize: 16, fontWeight: '600' },
  appText: { color: colors.accent },
}));
