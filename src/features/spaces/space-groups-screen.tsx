import { useLocalSearchParams, useRouter } from 'expo-router';
import { FlatList, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { foldForSearch } from '@/model/graphemes';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { Button } from '@/ui/button';
import { ListNotice } from '@/ui/list-notice';
import { ListSearchField, SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { LoadError, LoadingPlaceholder } from '@/ui/loading-placeholder';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { SpaceGroupRow } from './administration/space-group-row';
import type { SpaceGroup } from './administration/space-groups';
import { useLeaveOrDeleteGroup, useSpaceGroups } from './administration/use-space-groups';
import { useListSearch } from './use-list-search';

const GROUP_TEXTS = {
  title: 'Группы пространства',
  search: 'Поиск групп',
  create: 'Новая группа',
  createPath: '/chats/new-group',
  empty: 'В этом пространстве пока нет групп',
} as const;
const CHANNEL_TEXTS = {
  title: 'Каналы пространства',
  search: 'Поиск каналов',
  create: 'Новый канал',
  createPath: '/channel/new',
  empty: 'В этом пространстве пока нет каналов',
} as const;

/** Lists the groups or channels of a space, to open, join, manage, leave or create them. */
export function SpaceGroupsScreen() {
  const styles = useStyles();
  const router = useRouter();
  const { bottom } = useSafeAreaInsets();
  const { spaceId, kind } = useLocalSearchParams<{ spaceId: string; kind?: string }>();
  const showsChannels = kind === 'channels';
  const texts = showsChannels ? CHANNEL_TEXTS : GROUP_TEXTS;
  const { groups, isLoading, loadError, reload } = useSpaceGroups(spaceId, showsChannels);
  const leaveOrDelete = useLeaveOrDeleteGroup(reload);
  const { list, query, setQuery, isSearching, visibleCount, showMore } = useListSearch<SpaceGroup>();
  const foldedQuery = foldForSearch(query.trim());
  const matchingGroups = groups.filter(({ title }) => foldForSearch(title).includes(foldedQuery));
  return (
    <View style={styles.screen}>
      <PhoneScreenHeader title={texts.title} />
      <View style={styles.toolbar}>
        <View style={styles.search}>
          <ListSearchField
            value={query}
            onChangeText={setQuery}
            placeholder={texts.search}
            onClear={() => setQuery('')}
          />
        </View>
        <Button
          variant="link"
          small
          icon="plus"
          label={texts.create}
          style={styles.create}
          onPress={() => router.push({ pathname: texts.createPath, params: { spaceId } })}
        />
      </View>
      {isLoading || (loadError.failure && matchingGroups.length === 0) ? (
        <LoadingPlaceholder {...loadError} style={styles.loading} />
      ) : (
        <FlatList
          ref={list}
          style={styles.list}
          contentContainerStyle={[styles.column, { paddingBottom: bottom + 24 }]}
          data={matchingGroups.slice(0, visibleCount)}
          keyExtractor={({ id }) => id}
          renderItem={({ item }) => <SpaceGroupRow group={item} leaveOrDelete={leaveOrDelete} />}
          ItemSeparatorComponent={Separator}
          ListEmptyComponent={<ListNotice>{isSearching ? 'Ничего не нашли' : texts.empty}</ListNotice>}
          ListFooterComponent={<LoadError {...loadError} style={styles.loadError} />}
          {...SEARCHABLE_LIST_PROPS}
          onEndReachedThreshold={0.5}
          onEndReached={() => showMore(matchingGroups.length)}
        />
      )}
      <BottomNavScrim />
    </View>
  );
}

const Separator = () => <View style={useStyles().separator} />;

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  toolbar: {
    flexDirection: 'row',
    alignItems: 'center',
    width: '100%',
    maxWidth: 640,
    alignSelf: 'center',
    paddingRight: 16,
    paddingBottom: 8,
  },
  search: { flex: 1, minWidth: 0 },
  create: { minHeight: 40, paddingTop: 6 },
  loading: { marginTop: 40 },
  loadError: { padding: 16 },
  list: { flex: 1 },
  column: { width: '100%', maxWidth: 640, alignSelf: 'center' },
  separator: { height: 1, marginLeft: 72, backgroundColor: colors.border },
}));
