import Feather from '@expo/vector-icons/Feather';
import { useRef } from 'react';
import { Pressable, ScrollView, Text } from 'react-native';
import type { ReplyButton } from '@/model/contents/bot-markup';
import type { CachedReplyKeyboard } from '@/store/reply-keyboard-store';
import { isOver } from '@/tools/is-over';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatView } from '../chat-view';
import { botOf } from '../people/use-chat-bots';
import { ExpandPanel } from './expand-panel';
import { handleBotRequestContact } from './request-contact';
import { openBotApp, sendBotText } from './send-to-bot';
import type { BotControls } from './use-bot-controls';

/** The replies that a bot offers instead of typing. */
export function ReplyKeyboardPanel({ controls }: { controls: BotControls }) {
  const { keyboard, isKeyboardShown, setKeyboardOpen } = controls;
  return (
    <ExpandPanel open={isKeyboardShown}>
      {keyboard ? <Keyboard cached={keyboard} onUsed={() => setKeyboardOpen(false)} /> : null}
    </ExpandPanel>
  );
}

/** Ignores the second tap of a double tap, which would send another message and even start another topic. */
const DOUBLE_TAP_MS = 500;

interface KeyboardProps {
  cached: CachedReplyKeyboard;
  /** Called when a one-time keyboard has been used. */
  onUsed(): void;
}

function Keyboard({ cached: { key: messageId, keyboard }, onUsed }: KeyboardProps) {
  const styles = useStyles();
  const view = useChatView();
  const lastPress = useRef({ buttonIndex: -1, at: 0 });
  const press = ({ text, webApp, requestContact }: ReplyButton, buttonIndex: number) => {
    const { current } = lastPress;
    if (current.buttonIndex === buttonIndex && !isOver(current.at, DOUBLE_TAP_MS)) return;
    lastPress.current = { buttonIndex, at: Date.now() };
    if (keyboard.oneTime) onUsed();
    const bot = botOf(view.store.getState().detail);
    if (webApp !== null && bot) {
      void openBotApp(view, { botUserId: bot.id, source: 'keyboard', messageId, buttonIndex });
    } else if (requestContact) {
      handleBotRequestContact(view, requestContact);
    } else {
      void sendBotText(view, text);
    }
  };
  return (
    <ScrollView
      style={styles.panel}
      contentContainerStyle={styles.buttons}
      keyboardShouldPersistTaps="always"
    >
      {keyboard.rows.flat().map((button, index) => (
        <Button
          // biome-ignore lint/suspicious/noArrayIndexKey: buttons have no ids
          key={index}
          button={button}
          isCompact={keyboard.resize}
          onPress={() => press(button, index)}
        />
      ))}
    </ScrollView>
  );
}

interface ButtonProps {
  button: ReplyButton;
  isCompact: boolean;
  onPress(): void;
}

function Button({ button: { text, webApp, requestContact }, isCompact, onPress }: ButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const contactIcon = requestContact ? 'user' : null;
  const icon = webApp === null ? contactIcon : 'grid';
  return (
    <Pressable
      {...keepFocusOnPress}
      accessibilityRole="button"
      accessibilityLabel={text}
      style={({ pressed }) => [styles.button, isCompact && styles.compact, pressed && styles.pressed]}
      onPress={onPress}
    >
      <Text style={styles.label} numberOfLines={2}>
        {text}
      </Text>
      {icon ? <Feather name={icon} size={11} color={colors.textSecondary} style={styles.icon} /> : null}
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  panel: { flexGrow: 0, maxHeight: 300 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 6, paddingBottom: 6 },
  button: {
    flexGrow: 1,
    maxWidth: '100%',
    minHeight: 56,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 16,
    paddingVertical: 6,
    borderRadius: 12,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surfaceElevated,
  },
  compact: { minHeight: 44 },
  pressed: { opacity: 0.7 },
  label: { color: colors.text, fontSize: 16, fontWeight: '600', textAlign: 'center' },
  icon: { position: 'absolute', top: 5, right: 6 },
}));
