import { useRouter } from 'expo-router';
import { useState } from 'react';
import { Image, Pressable, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useConnectionStore } from '@/store/connection-store';
import { usePresenceStore } from '@/store/presence-store';
import { useSpacesStore } from '@/store/spaces-store';
import { Avatar } from '@/ui/avatar';
import { IconButton } from '@/ui/icon-button';
import { useAnimationInterval } from '@/ui/looping-animation';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CHAT_CHROME_HEADER_HEIGHT } from '@/ui/wide-layout';
import appIcon from '../../../assets/logo.png';

const DOTS_STEP_MS = 450;

interface ChatsHeaderProps {
  showSearch: boolean;
  onSearch(): void;
  onOpenMenu(): void;
}

/** Shows the name of the app, or of the active space. */
export function ChatsHeader({ showSearch, onSearch, onOpenMenu }: ChatsHeaderProps) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  return (
    <View style={[styles.bar, { height: top + CHAT_CHROME_HEADER_HEIGHT, paddingTop: top }]}>
      <ActiveSpace />
      {showSearch ? (
        <IconButton icon="search" backgroundSize={36} hitSlop={10} onPress={onSearch} label="Поиск" />
      ) : null}
      <IconButton
        icon="more-vertical"
        size={22}
        backgroundSize={36}
        hitSlop={10}
        onPress={onOpenMenu}
        label="Меню"
      />
    </View>
  );
}

function ActiveSpace() {
  const styles = useStyles();
  const { colors } = useTheme();
  const router = useRouter();
  const space = useSpacesStore(({ spaces, activeSpaceId }) => spaces.find(({ id }) => id === activeSpaceId));
  const spaceName = useSpacesStore((state) => (space ? state.spaceNames[space.id] : null));
  const isGlobalSpace = !space || space.isLegacy;
  const name = isGlobalSpace ? 'Kestrup' : spaceName || 'Пространство';
  return (
    <Pressable
      style={styles.space}
      disabled={isGlobalSpace}
      onPress={() => router.push({ pathname: '/space/details', params: { spaceId: space?.id } })}
      accessibilityRole={isGlobalSpace ? 'header' : 'button'}
    >
      {isGlobalSpace ? (
        <Image source={appIcon} style={styles.appIcon} accessible={false} />
      ) : (
        <Avatar size={40} name={name} color={colors.notificationIcon} uri={space.avatarRef} />
      )}
      <Title name={name} />
    </Pressable>
  );
}

function Title({ name }: { name: string }) {
  const styles = useStyles();
  const isConnected = usePresenceStore((state) => state.isSocketConnected);
  const isOnline = useConnectionStore((state) => state.isOnline);
  if (!isConnected) return <ConnectionStatus text={isOnline ? 'Обновление' : 'Соединение'} />;
  return (
    <Text style={styles.name} numberOfLines={1}>
      {name}
    </Text>
  );
}

function ConnectionStatus({ text }: { text: string }) {
  const styles = useStyles();
  const [dots, setDots] = useState('.');
  useAnimationInterval(DOTS_STEP_MS, () => setDots(dots.length < 3 ? `${dots}.` : '.'));
  return (
    <Text style={styles.waiting} numberOfLines={1} accessibilityLabel={text}>
      {text}
      {dots}
    </Text>
  );
}

const useStyles = makeStyles((colors) => ({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    paddingHorizontal: 12,
    borderBottomWidth: 1,
    borderBottomColor: colors.border,
    backgroundColor: colors.background,
  },
  space: { flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: 10 },
  appIcon: { width: 40, height: 40, borderRadius: 20 },
  name: { flexShrink: 1, color: colors.text, fontSize: 22, lineHeight: 28, fontWeight: '700' },
  waiting: { width: 170, color: colors.textSecondary, fontSize: 18, lineHeight: 24 },
}));
