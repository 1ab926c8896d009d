import { useEffect } from 'react';
import { FlatList, Pressable, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { getAvatarColor } from '@/model/people';
import { useFeedStore, useMutedSources } from '@/store/feed-store';
import { Avatar } from '@/ui/avatar';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { hitArea } from '@/ui/hit-area';
import { ListNotice } from '@/ui/list-notice';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { pressFade } from '@/ui/press-fill';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useDetailPopupLayout } from '@/ui/wide-layout';
import { createMutedRow, type MutedFeedSourceRow } from './screens/muted-rows';

const TITLE = 'Скрытые';
const AVATAR_SIZE = 44;

/** Channels and bots that the user has removed from the feed, with a button to restore each. */
export function FeedMutedScreen() {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const isPopup = useDetailPopupLayout();
  const mutedIds = useMutedSources();
  const feedData = useFeedStore();
  // biome-ignore lint/correctness/useExhaustiveDependencies: reloads the sources when one is added or removed
  useEffect(() => void useFeedStore.getState().loadMuted(), [mutedIds.length]);
  return (
    <DetailPopupFrame title={TITLE}>
      <View style={styles.screen}>
        {isPopup ? null : <PhoneScreenHeader title={TITLE} />}
        <FlatList
          data={mutedIds.map((id) => createMutedRow(id, feedData))}
          keyExtractor={({ id }) => id}
          renderItem={({ item }) => <MutedSource source={item} />}
          contentContainerStyle={{ paddingBottom: bottom + 24 }}
          ListHeaderComponent={
            <Text style={styles.hint}>
              Посты этих каналов и ботов не попадают в ленту. Верните источник, чтобы снова видеть его записи.
            </Text>
          }
          ListEmptyComponent={<ListNotice>Список пуст</ListNotice>}
        />
        {isPopup ? null : <BottomNavScrim />}
      </View>
    </DetailPopupFrame>
  );
}

function MutedSource({ source }: { source: MutedFeedSourceRow }) {
  const { id, name, uri, isBot, isChannel, isLoaded } = source;
  const styles = useStyles();
  return (
    <View style={styles.row}>
      {isLoaded ? (
        <Avatar
          size={AVATAR_SIZE}
          name={name ?? '?'}
          color={getAvatarColor(id)}
          uri={uri}
          channelBadge={isChannel && !isBot}
          botBadge={isBot}
        />
      ) : (
        <LoadingPlaceholder style={styles.avatarPlaceholder} />
      )}
      <View style={styles.texts}>
        <Text style={styles.name} numberOfLines={1}>
          {name ?? 'Источник'}
        </Text>
        <Text style={styles.kind}>{isBot ? 'Бот' : 'Канал'}</Text>
      </View>
      <Pressable
        style={pressFade(styles.restore)}
        {...hitArea(8)}
        onPress={() => useFeedStore.getState().unmuteSource(id)}
        accessibilityRole="button"
        accessibilityLabel={`Вернуть: ${name ?? 'Источник'}`}
      >
        <Text style={styles.restoreText}>Вернуть</Text>
      </Pressable>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  hint: { padding: 16, color: colors.textSecondary, fontSize: 14, lineHeight: 20 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 64, paddingHorizontal: 16 },
  avatarPlaceholder: { width: AVATAR_SIZE, height: AVATAR_SIZE },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  name: { color: colors.text, fontSize: 15, lineHeight: 20, fontWeight: '600' },
  kind: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  restore: { paddingVertical: 6 },
  restoreText: { color: colors.accent, fontSize: 14, lineHeight: 18, fontWeight: '600' },
}));
