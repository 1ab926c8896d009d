import { useEffect } from 'react';
import { openMiniApp } from '@/features/mini-app-launch/open-mini-app';
import { appAlert } from '@/store/alert-store';
import { botCardKey, useBotStore } from '@/store/bot-store';
import { IconButton } from '@/ui/icon-button';
import { useTheme } from '@/ui/theme/use-theme';

interface MiniAppButtonProps {
  botUserId: string;
  chatId: string;
  botAvatarUri: string | null;
}

/** Opens the mini app in a bot's menu. Renders nothing for a bot without one. */
export function MiniAppButton({ botUserId, chatId, botAvatarUri }: MiniAppButtonProps) {
  const { colors } = useTheme();
  const menu = useBotStore(({ byKey }) => byKey[botCardKey(botUserId, chatId)]?.info.menuButton);
  useEffect(() => {
    // Cards mount and unmount while the user scrolls, so recently loaded data is good enough.
    void useBotStore.getState().load(botUserId, chatId);
  }, [botUserId, chatId]);
  if (menu?.type !== 'web_app') return null;
  const open = () =>
    openMiniApp({ botUserId, source: 'menu', chatId, botAvatarUri }).catch(() =>
      appAlert('Не удалось открыть приложение бота'),
    );
  return (
    <IconButton
      icon="grid"
      size={17}
      color={colors.onAccent}
      backgroundSize={36}
      backgroundColor={colors.accent}
      onPress={() => void open()}
      label={menu.text}
    />
  );
}
