import { Pressable, ScrollView, Text, View } from 'react-native';
import { useBackPress } from '@/ui/back-press';
import { useCloseOnLeave } from '@/ui/cover';
import { IconButton } from '@/ui/icon-button';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { isMouseDevice } from '@/ui/pointer';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatView } from '../chat-view';
import { ExpandPanel } from './expand-panel';
import { sendBotText } from './send-to-bot';
import type { BotControls } from './use-bot-controls';

interface CommandsMenuProps {
  controls: BotControls;
  /** The user is typing: suggestions replace the menu. */
  hidden: boolean;
}

/** Lists the bot's commands with their descriptions. */
export function CommandsMenu({ controls, hidden }: CommandsMenuProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const view = useChatView();
  const { commands, isMenuOpen, setMenuOpen } = controls;
  const isOpen = isMenuOpen && !hidden;
  const close = () => setMenuOpen(false);
  useCloseOnLeave(isOpen, close);
  useBackPress(isOpen, () => {
    close();
    if (isMouseDevice()) view.composer?.focus(); // otherwise, the menu button would keep the focus
  });
  return (
    <ExpandPanel open={isOpen}>
      <View style={styles.menu}>
        <ScrollView style={styles.rows} keyboardShouldPersistTaps="always">
          {commands.map(({ command, description, send }) => (
            <Pressable
              key={command}
              {...keepFocusOnPress}
              accessibilityRole="menuitem"
              style={pressFill(styles.row, colors.fillSubtle)}
              onPress={() => {
                close();
                void sendBotText(view, send);
              }}
            >
              <Text style={styles.description} numberOfLines={1}>
                {description}
              </Text>
              <Text style={styles.command}>/{command}</Text>
            </Pressable>
          ))}
        </ScrollView>
        <IconButton
          icon="x"
          size={18}
          color={colors.textSecondary}
          label="Закрыть меню"
          style={styles.close}
          onPress={close}
        />
      </View>
    </ExpandPanel>
  );
}

const useStyles = makeStyles((colors) => ({
  menu: { borderBottomWidth: 1, borderBottomColor: colors.border },
  rows: { flexGrow: 0, maxHeight: 280 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: 44,
    paddingLeft: 14,
    paddingRight: 48,
  },
  description: { flexShrink: 1, color: colors.text, fontSize: 16 },
  command: { color: colors.textSecondary, fontSize: 14 },
  close: {
    position: 'absolute',
    top: 14,
    right: 14,
    width: 24,
    height: 24,
    alignItems: 'center',
    justifyContent: 'center',
  },
}));
