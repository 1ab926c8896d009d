import Feather from '@expo/vector-icons/Feather';
import { View } from 'react-native';
import type { UserSummary } from '@/model/types/people';
import { Avatar, CHAT_LIST_AVATAR_SIZE } from '@/ui/avatar';
import { Card } from '@/ui/cards';
import { ConnectionBanner } from '@/ui/connection-banner';
import { PendingClock } from '@/ui/pending-clock';
import { PhoneScreenHeader, TabScreenHeader } from '@/ui/screen-header';
import { SkeletonBar } from '@/ui/skeleton-bar';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { UserListItem } from '@/ui/user-row';
import { SAMPLE_PHOTO } from './sample-files';

const PHOTO = `data:image/jpeg;base64,${SAMPLE_PHOTO}`;

const noop = () => {};

export function HeaderSamples() {
  const { colors } = useTheme();
  const search = <Feather name="search" size={20} color={colors.text} />;
  return (
    <>
      <PhoneScreenHeader
        title="Уведомления и звуки на этом устройстве, со всеми подробностями"
        right={search}
        onBack={noop}
      />
      <TabScreenHeader title="Контакты" right={search} />
    </>
  );
}

export function AvatarSamples() {
  const styles = useStyles();
  const size = CHAT_LIST_AVATAR_SIZE;
  return (
    <View style={styles.line}>
      <Avatar size={size} name="Анна Ветрова" color="#4ECDC4" online />
      <Avatar size={size} name="Анна Ветрова" uri={PHOTO} online />
      <Avatar size={size} name="" color="#9B59B6" />
      <Avatar size={size} name="Избранное" color="#5B9BF0" icon="bookmark" />
      <Avatar size={size} name="Походы" color="#FFB84C" groupBadge />
      <Avatar size={size} name="Новости парка" color="#FF6B6B" channelBadge timerLabel="1д" />
      <Avatar size={size} name="Погода" color="#8E6CEF" botBadge online />
      <Avatar size={size} name="Семья" color="#2ECC71" spaceBadge timerLabel="30м" />
      <Avatar name="Илья" color="#3C9FFE" online />
      <Avatar size={24} name="Илья" color="#3C9FFE" />
      <Avatar size={96} name="Мария Полевая" color="#2ECC71" botBadge />
    </View>
  );
}

const ANNA: UserSummary = {
  id: 'anna',
  displayName: 'Анна Ветрова',
  username: 'vetrova',
  email: 'anna@example.org',
  avatar: null,
  isOnline: true,
  lastSeenAt: null,
  messagingReady: true,
};

export function PersonSamples() {
  const { colors } = useTheme();
  return (
    <Card>
      {/* The avatar shows the global space if the signed-in user has several spaces. */}
      <UserListItem user={ANNA} onPress={noop} spaceId={null} />
      <UserListItem user={ANNA} onPress={noop} showHandle showPresence contactAlias="Аня с моря" />
      <UserListItem
        user={{ ...ANNA, id: 'bot', displayName: 'Погода', isBot: true }}
        onPress={noop}
        showPresence
        trailing={<Feather name="check" size={20} color={colors.accent} />}
      />
      <UserListItem
        user={{
          ...ANNA,
          id: 'new',
          displayName: 'Пётр',
          messagingReady: false,
          readinessReason: 'NO_PREKEYS',
        }}
        subtitle="Приглашён вчера"
        disabled
      />
    </Card>
  );
}

export function LoadingSamples() {
  const styles = useStyles();
  return (
    <>
      <View style={styles.line}>
        <SkeletonBar width={54} height={54} />
        <View style={styles.lines}>
          <SkeletonBar width="55%" />
          <SkeletonBar width="85%" height={12} />
        </View>
        <PendingClock />
      </View>
      <ConnectionBanner />
    </>
  );
}

const useStyles = makeStyles(() => ({
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 14 },
  lines: { flex: 1, gap: 10 },
}));
