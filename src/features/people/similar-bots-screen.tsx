import { useLocalSearchParams } from 'expo-router';
import { useCallback, useEffect, useRef, useState } from 'react';
import { FlatList, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { getSimilarBots, type SimilarBots } from '@/api/users-api';
import { pluralWord } from '@/model/plural';
import type { UserSummary } from '@/model/types/people';
import { LOADING_FAILED } from '@/ui/answer-status';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { ListNotice } from '@/ui/list-notice';
import { NextPage } from '@/ui/next-page';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { UserListItem } from '@/ui/user-row';
import { useOpenProfile } from './use-open-profile';

const PAGE = 30;

function useSimilarBots(botId: string) {
  const [known, setKnown] = useState<SimilarBots | null>(null);
  const [isLoading, setLoading] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const asked = useRef<string | null>(null);

  const load = useCallback(
    async (offset: number) => {
      const page = `${botId}:${offset}`;
      if (asked.current === page) return;
      asked.current = page;
      setLoading(true);
      try {
        const { users, total, userCounts } = await getSimilarBots(botId, PAGE, offset);
        if (asked.current !== page) return;
        setKnown((before) => ({
          users: offset === 0 || !before ? users : [...before.users, ...users],
          total,
          userCounts: { ...before?.userCounts, ...userCounts },
        }));
        setFailed(false);
      } catch {
        if (asked.current !== page) return;
        asked.current = null; // the end of the list tries again
        setFailed(true);
      }
      setLoading(false);
    },
    [botId],
  );
  useEffect(() => {
    setKnown(null);
    void load(0);
  }, [load]);
  const hasMore = known !== null && known.users.length < known.total;
  const loadMore = () => {
    if (hasMore && !isLoading) void load(known.users.length);
  };
  return { known, isLoading, hasFailed, hasMore, loadMore };
}

export function SimilarBotsScreen() {
  const styles = useStyles();
  const openProfile = useOpenProfile();
  const { bottom } = useSafeAreaInsets();
  const { botId } = useLocalSearchParams<{ botId: string }>();
  const { known, isLoading, hasFailed, hasMore, loadMore } = useSimilarBots(botId);
  return (
    <View style={styles.screen}>
      <PhoneScreenHeader title="Похожие боты" />
      <FlatList
        data={known?.users ?? []}
        keyExtractor={({ id }) => id}
        contentContainerStyle={[styles.list, { paddingBottom: bottom + 16 }]}
        onEndReached={loadMore}
        onEndReachedThreshold={0.5}
        ListEmptyComponent={
          <ListNotice
            status={hasFailed ? 'error' : known ? 'success' : 'loading'}
            failure={LOADING_FAILED}
            style={styles.empty}
          >
            Похожих ботов нет
          </ListNotice>
        }
        ListFooterComponent={hasMore ? <NextPage isLoading={isLoading} /> : undefined}
        renderItem={({ item }) => (
          <UserListItem
            user={{ ...item, displayName: item.displayName || item.username || 'Бот' }}
            avatarSize={48}
            subtitle={usersText(item, known?.userCounts[item.id])}
            onPress={() => openProfile(item.id)}
          />
        )}
      />
      <BottomNavScrim />
    </View>
  );
}

function usersText({ username }: UserSummary, count: number | undefined): string {
  if (count === undefined) return username ? `@${username}` : 'бот';
  return `${count.toLocaleString('ru-RU')} ${pluralWord(count, 'пользователь', 'пользователя', 'пользователей')}`;
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  list: { flexGrow: 1, width: '100%', maxWidth: 720, alignSelf: 'center', paddingTop: 8 },
  empty: { margin: 'auto' },
}));
