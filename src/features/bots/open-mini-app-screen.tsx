import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect } from 'react';
import { ActivityIndicator } from 'react-native';
import { getPublicProfile, getPublicProfileByUsername } from '@/api/users-api';
import { openMiniApp } from '@/features/mini-app-launch/open-mini-app';
import { resolveAvatarUri } from '@/model/people';
import { appAlert } from '@/store/alert-store';
import { useAuthStore } from '@/store/auth-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

async function findBot(idOrName: string) {
  const profile = await getPublicProfile(idOrName).catch(() => getPublicProfileByUsername(idOrName));
  if (!profile.isBot) throw new Error('not a bot');
  return profile;
}

/** Target of links and home screen shortcuts. Goes back before the mini app opens on top. */
export function OpenMiniAppFromLinkScreen() {
  const styles = useStyles();
  const { colors } = useTheme();
  const router = useRouter();
  const { bot } = useLocalSearchParams<{ bot: string }>();
  const isSignedIn = useAuthStore(({ status }) => status === 'authenticated');
  useEffect(() => {
    if (!isSignedIn || !bot) return;
    let isMounted = true;
    const goBack = () => {
      if (router.canGoBack()) router.back();
      else router.replace('/(tabs)/chats');
    };
    const showError = () =>
      appAlert('Не удалось открыть мини-приложение', 'Проверьте соединение и попробуйте снова.');
    findBot(bot.replace(/^@/, '')).then(
      (profile) => {
        if (!isMounted) return;
        goBack();
        openMiniApp({
          botUserId: profile.id,
          source: 'main',
          botAvatarUri: resolveAvatarUri(profile),
        }).catch(showError);
      },
      () => {
        if (!isMounted) return;
        goBack();
        showError();
      },
    );
    return () => {
      isMounted = false;
    };
  }, [bot, isSignedIn, router]);
  return <ActivityIndicator style={styles.page} color={colors.accent} />;
}

const useStyles = makeStyles((colors) => ({
  page: { flex: 1, backgroundColor: colors.background },
}));
