import Feather from '@expo/vector-icons/Feather';
import type { ComponentProps } from 'react';
import { Pressable, Text, View } from 'react-native';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatView } from '../chat-view';
import { botOf } from '../people/use-chat-bots';
import { openBotApp } from './send-to-bot';
import { SlideAwayButtons } from './slide-away-buttons';
import { type BotControls, DEFAULT_APP_LABEL } from './use-bot-controls';

interface BarButtonsProps {
  controls: BotControls;
  /** The composer contains text. */
  hidden: boolean;
  /** Hides the on-screen keyboard. */
  onDismissKeyboard(): void;
}

/** The buttons before the text input: the bot's mini app, and its command menu. */
export function BotBarButtons({ controls, hidden, onDismissKeyboard }: BarButtonsProps) {
  const view = useChatView();
  const { commands, menuAppText, isMenuOpen, setMenuOpen } = controls;
  const hasMenu = commands.length > 0;
  if (!hasMenu && !menuAppText) return null;
  const showsAppText = !hasMenu && menuAppText !== DEFAULT_APP_LABEL;
  const openApp = () => {
    const bot = botOf(view.store.getState().detail);
    onDismissKeyboard();
    if (bot) void openBotApp(view, { botUserId: bot.id, source: 'menu' });
  };
  const toggleMenu = () => {
    if (!isMenuOpen) onDismissKeyboard();
    setMenuOpen(!isMenuOpen);
  };
  return (
    <SlideAwayButtons hidden={hidden}>
      {menuAppText ? (
        <AccentButton
          icon="application-outline"
          label={menuAppText}
          text={showsAppText ? menuAppText : null}
          disabled={hidden}
          onPress={openApp}
        />
      ) : null}
      {hasMenu ? (
        <AccentButton
          icon={isMenuOpen ? 'close' : 'slash-forward-box'}
          showsIconWithText
          label="Меню бота"
          text={menuAppText ? null : 'Меню'}
          disabled={hidden}
          onPress={toggleMenu}
        />
      ) : null}
    </SlideAwayButtons>
  );
}

interface AccentButtonProps {
  icon: ComponentProps<typeof MaterialCommunityIcons>['name'];
  showsIconWithText?: boolean;
  label: string;
  /** Null for a round button with only an icon. */
  text: string | null;
  disabled: boolean;
  onPress(): void;
}

function AccentButton({ icon, showsIconWithText, label, text, disabled, onPress }: AccentButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      disabled={disabled}
      style={({ pressed }) => [styles.accent, text !== null && styles.pill, pressed && styles.pressed]}
      onPress={onPress}
    >
      {text === null || showsIconWithText ? (
        <MaterialCommunityIcons name={icon} size={text === null ? 20 : 18} color={colors.onAccent} />
      ) : null}
      {text === null ? null : (
        <Text style={styles.text} numberOfLines={1}>
          {text}
        </Text>
      )}
    </Pressable>
  );
}

/** The button after the text input that shows or hides the bot's reply keyboard. */
export function ReplyKeyboardToggle({ controls, onDismissKeyboard }: Omit<BarButtonsProps, 'hidden'>) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { keyboard, isKeyboardShown, setKeyboardOpen, setMenuOpen } = controls;
  if (!keyboard) return null;
  const toggleKeyboard = () => {
    if (isKeyboardShown) return setKeyboardOpen(false);
    onDismissKeyboard();
    setMenuOpen(false);
    setKeyboardOpen(true);
  };
  return (
    <Pressable
      {...keepFocusOnPress} // losing the focus would open the bot's keyboard, and the press would close it
      accessibilityRole="button"
      accessibilityLabel={isKeyboardShown ? 'Скрыть кнопки бота' : 'Кнопки бота'}
      style={styles.toggle}
      onPress={toggleKeyboard}
    >
      <Feather name="grid" size={19} color={colors.textSecondary} />
      {isKeyboardShown ? <View style={styles.stroke} /> : null}
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  accent: {
    flexDirection: 'row',
    width: 36,
    height: 36,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 5,
    borderRadius: 18,
    backgroundColor: colors.accent,
  },
  pill: { width: 'auto', maxWidth: 160, paddingHorizontal: 12 },
  pressed: { opacity: 0.7 },
  text: { flexShrink: 1, color: colors.onAccent, fontSize: 15, fontWeight: '600' },
  toggle: { width: 36, height: 36, alignItems: 'center', justifyContent: 'center' },
  stroke: {
    position: 'absolute',
    width: 28,
    height: 2,
    borderRadius: 1,
    backgroundColor: colors.textSecondary,
    transform: [{ rotate: '-45deg' }],
  },
}));
