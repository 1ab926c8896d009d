import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { FlatList, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { getSimilarBots, type SimilarBots } from '@/api/users-api';
import { pluralWord } from '@/model/plural';
import type { UserSummary } from '@/model/types/people';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { ListNotice } from '@/ui/list-notice';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { usePageQuery } from '@/ui/use-page-query';
import { UserListItem } from '@/ui/user-row';
import { useOpenProfile } from './use-open-profile';

const PAGE_SIZE = 30;

/** Loads page by page; each result includes the previous pages. */
function useSimilarBots(botId: string) {
  const [previousPages, setPreviousPages] = useState<SimilarBots>({ users: [], total: 0, userCounts: {} });
  const offset = previousPages.users.length;
  const { value, loadError } = usePageQuery(`${botId}:${offset}`, async () => {
    const { users, total, userCounts } = await getSimilarBots(botId, PAGE_SIZE, offset);
    return {
      users: [...previousPages.users, ...users],
      total,
      userCounts: { ...previousPages.userCounts, ...userCounts },
    };
  });
  const bots = value ?? (offset > 0 ? previousPages : undefined);
  const hasMore = bots !== undefined && bots.users.length < bots.total;
  return {
    bots,
    loadError,
    hasMore,
    loadMore() {
      if (value && hasMore) setPreviousPages(value);
    },
  };
}

export function SimilarBotsScreen() {
  const styles = useStyles();
  const openProfile = useOpenProfile();
  const { bottom } = useSafeAreaInsets();
  const { botId } = useLocalSearchParams<{ botId: string }>();
  const { bots, loadError, hasMore, loadMore } = useSimilarBots(botId);
  return (
    <View style={styles.screen}>
      <PhoneScreenHeader title="Похожие боты" />
      <FlatList
        data={bots?.users ?? []}
        keyExtractor={({ id }) => id}
        contentContainerStyle={[styles.list, { paddingBottom: bottom + 16 }]}
        onEndReached={loadMore}
        onEndReachedThreshold={0.5}
        ListEmptyComponent={
          bots ? (
            <ListNotice style={styles.empty}>Похожих ботов нет</ListNotice>
          ) : (
            <LoadingPlaceholder {...loadError} style={styles.empty} />
          )
        }
        ListFooterComponent={hasMore ? <LoadingPlaceholder {...loadError} /> : undefined}
        renderItem={({ item }) => (
          <UserListItem
            user={{ ...item, displayName: item.displayName || item.username || 'Бот' }}
            avatarSize={48}
            subtitle={getSubtitle(item, bots?.userCounts[item.id])}
            onPress={() => openProfile(item.id)}
          />
        )}
      />
      <BottomNavScrim />
    </View>
  );
}

function getSubtitle({ username }: UserSummary, count: number | undefined): string {
  if (count === undefined) return username ? `@${username}` : 'бот';
  return `${count.toLocaleString('ru-RU')} ${pluralWord(count, 'пользователь', 'пользователя', 'пользователей')}`;
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  list: { flexGrow: 1, width: '100%', maxWidth: 720, alignSelf: 'center', paddingTop: 8 },
  empty: { margin: 'auto' },
}));
