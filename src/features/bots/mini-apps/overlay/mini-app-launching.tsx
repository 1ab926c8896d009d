import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { getAvatarColor } from '@/model/people';
import { type MiniAppLaunchState, useMiniAppStore } from '@/store/mini-app-store';
import { Avatar } from '@/ui/avatar';
import { useBackPress } from '@/ui/back-press';
import { ErrorLine } from '@/ui/error-line';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { RoundButton } from './round-button';
import { SheetHeader } from './sheet-header';

/** Placeholder for a mini app that the server has not opened yet, or could not open. */
export function MiniAppLaunching() {
  const launch = useMiniAppStore((state) => state.launching);
  return launch ? <LaunchScreen launch={launch} /> : null;
}

function LaunchScreen({ launch }: { launch: MiniAppLaunchState }) {
  const styles = useStyles();
  const { colors, isDark } = useTheme();
  const { top } = useSafeAreaInsets();
  const { id, botUserId, botName, botAvatarUri, error } = launch;
  const cancel = () => useMiniAppStore.getState().clearLaunching(id);
  useBackPress(true, cancel);
  return (
    <View style={[styles.screen, { paddingTop: top }]}>
      <SheetHeader
        title={botName ?? ''}
        color={colors.surface}
        titleColor={colors.text}
        left={
          <RoundButton icon="x" label="Закрыть" background={isDark ? 'dark' : 'light'} onPress={cancel} />
        }
      />
      <View style={styles.content}>
        <Avatar
          botBadge
          size={72}
          name={botName ?? 'Мини-приложение'}
          color={getAvatarColor(botUserId)}
          uri={botAvatarUri}
        />
        {botName ? <Text style={styles.name}>{botName}</Text> : null}
        {error ? (
          <ErrorLine text={error} style={styles.error} />
        ) : (
          <ActivityIndicator color={colors.accent} />
        )}
      </View>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { ...StyleSheet.absoluteFill, backgroundColor: colors.background },
  content: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 14, paddingHorizontal: 32 },
  name: { color: colors.text, fontSize: 17, lineHeight: 22, fontWeight: '600', textAlign: 'center' },
  error: { maxWidth: 420, color: colors.textSecondary, fontSize: 15, lineHeight: 21, textAlign: 'center' },
}));
