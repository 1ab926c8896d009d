import { Pressable, Text } from 'react-native';
import { openMiniApp } from '@/features/mini-app-launch/open-mini-app';
import { useBotInfo } from '@/store/bot-store';
import { toast } from '@/store/toast';
import { hitArea } from '@/ui/hit-area';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';

interface BotAppButtonProps {
  botUserId: string;
  chatId?: string;
  botAvatarUri: string | null | undefined;
}

/** Opens a bot's mini app from its row. Renders nothing for bots without one. */
export function BotAppButton({ botUserId, chatId, botAvatarUri }: BotAppButtonProps) {
  const styles = useStyles();
  const bot = useBotInfo(botUserId, true);
  const menuText = bot?.menuButton?.type === 'web_app' ? bot.menuButton.text.trim() : null;
  if (!bot?.mainApp && menuText === null) return null;
  const open = () =>
    openMiniApp({ botUserId, chatId, botAvatarUri, source: bot?.mainApp ? 'main' : 'menu' }).catch(() =>
      toast('Не удалось открыть приложение бота'),
    );
  return (
    <Pressable
      {...hitArea(10)}
      style={pressFade(styles.button)}
      onPress={() => void open()}
      accessibilityRole="button"
      accessibilityLabel="Открыть приложение бота"
    >
      <Text style={styles.text} numberOfLines={1}>
        {menuText || 'Открыть'}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  button: {
    maxWidth: 120,
    height: 28,
    justifyContent: 'center',
    paddingHorizontal: 12,
    borderRadius: 14,
    backgroundColor: colors.accent,
  },
  text: { color: colors.onAccent, fontSize: 13, lineHeight: 18, fontWeight: '600' },
}));
