import Feather from '@expo/vector-icons/Feather';
import { useEffect } from 'react';
import { Pressable } from 'react-native';
import { openMiniApp } from '@/features/mini-app-launch/open-mini-app';
import { appAlert } from '@/store/alert-store';
import { botCardKey, useBotStore } from '@/store/bot-store';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

interface MiniAppButtonProps {
  botUserId: string;
  chatId: string;
  botAvatarUri: string | null;
}

/** Opens the page that a bot offers in its menu. Draws nothing for a bot that has none. */
export function MiniAppButton({ botUserId, chatId, botAvatarUri }: MiniAppButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const menu = useBotStore(({ byKey }) => byKey[botCardKey(botUserId, chatId)]?.info.menuButton);
  useEffect(() => {
    // Cards come and go while somebody scrolls: what is fresh will do.
    void useBotStore.getState().load(botUserId, chatId);
  }, [botUserId, chatId]);
  if (menu?.type !== 'web_app') return null;
  const open = () =>
    openMiniApp({ botUserId, source: 'menu', chatId, botAvatarUri }).catch(() =>
      appAlert('Не удалось открыть приложение бота'),
    );
  return (
    <Pressable
      style={pressFade(styles.button)}
      onPress={() => void open()}
      accessibilityRole="button"
      accessibilityLabel={menu.text}
    >
      <Feather name="grid" size={17} color={colors.onAccent} />
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  button: {
    width: 36,
    height: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 18,
    backgroundColor: colors.accent,
  },
}));
