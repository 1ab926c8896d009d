import Feather from '@expo/vector-icons/Feather';
import { Pressable, Text, View } from 'react-native';
import { useMinute } from '@/core/clock';
import { spaceIdOf } from '@/model/spaces';
import type { FeedItem, FeedSource } from '@/model/types/feed';
import { useFeedStore } from '@/store/feed-store';
import { useSpacesStore } from '@/store/spaces-store';
import { toast } from '@/store/toast';
import { Avatar } from '@/ui/avatar';
import { hitArea } from '@/ui/hit-area';
import { IconButton } from '@/ui/icon-button';
import { pressFade } from '@/ui/press-fill';
import { SpaceDisc } from '@/ui/space-mark';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useWideFeedGeometry } from '@/ui/wide-layout';
import { openFeedSource } from '../actions/item-actions';
import { getCardByline } from './card-byline';
import { formatEntryAge } from './entry-age';
import { MiniAppButton } from './mini-app-button';

const AVATAR_SIZE = 48;

interface CardHeaderProps {
  item: FeedItem;
  source: FeedSource | undefined;
}

/** Who wrote the entry, where, and how long ago. */
export function CardHeader({ item, source }: CardHeaderProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const isNotice = item.kind === 'system';
  const spaceId = spaceIdOf(source);
  const author = useFeedStore(({ users }) => (item.senderId ? users[item.senderId] : undefined));
  const title = useFeedStore(({ titles }) => titles[item.conversationId]) ?? source?.title;
  const space = useSpacesStore(({ spaces }) => spaces.find(({ id }) => id === spaceId));
  const spaceNames = useSpacesStore((state) => state.spaceNames);
  const { label, color, ...avatarProps } = getCardByline(item, { source, author, title, space, spaceNames });
  return (
    <View style={styles.header}>
      <View>
        <Avatar
          {...avatarProps}
          size={AVATAR_SIZE}
          color={color ?? colors.notificationIcon}
          icon={isNotice ? 'bell' : undefined}
        />
        {isNotice ? <NotificationBadge /> : <SpaceDisc spaceId={spaceId} size={20} />}
      </View>
      <View style={styles.names}>
        <Text style={styles.name} numberOfLines={1}>
          {avatarProps.name}
        </Text>
        <AgeAndLabel createdAt={item.createdAt} label={label} />
      </View>
      {source?.botUserId ? (
        <MiniAppButton
          botUserId={source.botUserId}
          chatId={source.id}
          botAvatarUri={avatarProps.uri ?? null}
        />
      ) : null}
      {source ? <SourceButtons item={item} source={source} /> : null}
    </View>
  );
}

function AgeAndLabel({ createdAt, label }: { createdAt: string; label: string }) {
  const styles = useStyles();
  const minute = useMinute(createdAt);
  return (
    <Text style={styles.ageAndLabel} numberOfLines={1}>
      {`${formatEntryAge(createdAt, minute)} · ${label}`}
    </Text>
  );
}

function SourceButtons({ item, source }: CardHeaderProps & { source: FeedSource }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const hasFilterPanel = useWideFeedGeometry().panel;
  const hide = () => {
    useFeedStore.getState().muteSource(item.conversationId);
    toast(`Источник скрыт. Вернуть: ${hasFilterPanel ? '«Показывать в ленте»' : '⋮'} → Скрытые`);
  };
  return (
    <>
      {item.kind === 'channel' || item.kind === 'bot' ? (
        <IconButton
          icon="bell-off"
          size={18}
          color={colors.textSecondary}
          hitSlop={8}
          onPress={hide}
          label="Не показывать в ленте"
        />
      ) : null}
      {source.isMember && !source.feedOwnerId ? (
        <Pressable
          {...hitArea(8)}
          style={pressFade(styles.openSource)}
          onPress={() => openFeedSource(item, source)}
          accessibilityRole="button"
        >
          <Text style={styles.openSourceText}>Перейти</Text>
          <Feather name="chevron-right" size={16} color={colors.accent} />
        </Pressable>
      ) : null}
    </>
  );
}

function NotificationBadge() {
  const styles = useStyles();
  return (
    <View style={styles.badge}>
      <Feather name="bell" size={10} color="#FFFFFF" />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  header: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  names: { flex: 1, gap: 2 },
  name: { color: colors.text, fontSize: 16, lineHeight: 20, fontWeight: '700' },
  ageAndLabel: { color: colors.textSecondary, fontSize: 13, lineHeight: 17 },
  openSource: { flexDirection: 'row', alignItems: 'center' },
  openSourceText: { color: colors.accent, fontSize: 14, lineHeight: 18, fontWeight: '600' },
  badge: {
    position: 'absolute',
    right: -2,
    bottom: -2,
    width: 18,
    height: 18,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 9,
    backgroundColor: colors.notificationIcon,
  },
}));
