import { ActivityIndicator, Text, View } from 'react-native';
import { type FeedListState, useFeedStore } from '@/store/feed-store';
import { Ionicons } from '@/ui/icon-sets';
import { SUPPORTS_PULL_TO_REFRESH } from '@/ui/pull-to-refresh';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useWideFeedGeometry } from '@/ui/wide-layout';

const RETRY_HINT = SUPPORTS_PULL_TO_REFRESH
  ? 'Потяните вниз, чтобы попробовать снова'
  : 'Нажмите «Обновить» вверху, чтобы попробовать снова';

/** Explains why the feed is empty. */
export function EmptyFeed({ list }: { list: FeedListState | undefined }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const isFiltered = useFeedStore(({ hiddenKinds }) => hiddenKinds.length > 0) && Boolean(list?.items.length);
  const filterLocation = useWideFeedGeometry().panel ? '«Показывать в ленте»' : 'меню ⋮ вверху';
  let text =
    'Здесь появляются посты каналов, сообщения ботов, уведомления и записи, которые добавили в ленту';
  if (list?.error) text = RETRY_HINT;
  else if (isFiltered) text = `Записи скрыты фильтром — измените его в ${filterLocation}`;
  return (
    <View style={styles.empty}>
      <Ionicons name="newspaper-outline" size={44} color={colors.textSecondary} />
      <Text style={styles.title}>{list?.error ? 'Не удалось загрузить ленту' : 'В ленте пока пусто'}</Text>
      <Text style={styles.text}>{text}</Text>
    </View>
  );
}

/** Shown below the last card. */
export function ListEnd({ isLoading }: { isLoading: boolean }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return <View style={styles.end}>{isLoading ? <ActivityIndicator color={colors.accent} /> : null}</View>;
}

const useStyles = makeStyles((colors) => ({
  empty: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: 8, padding: 32 },
  title: {
    marginTop: 4,
    color: colors.text,
    fontSize: 17,
    lineHeight: 22,
    fontWeight: '600',
    textAlign: 'center',
  },
  text: { maxWidth: 340, color: colors.textSecondary, fontSize: 15, lineHeight: 21, textAlign: 'center' },
  end: { height: 56, alignItems: 'center', justifyContent: 'center' },
}));
