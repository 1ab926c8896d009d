import { ActivityIndicator, Text, View } from 'react-native';
import { Button } from '@/ui/button';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { type ChatSearch, useChatState, useChatView } from '../chat-view';
import { useComposerState } from '../composer/composer-area';
import { changeSearch, showMatch } from '../search/open-search';
import { Bar } from './bar';

/** The bar below the timeline that shows the current match and leads to the others. */
export function SearchBar() {
  const styles = useStyles();
  const { colors } = useTheme();
  const view = useChatView();
  const search = useChatState((state) => state.search);
  useComposerState(); // a match can open another topic, and a reply to it belongs there
  if (!search) return null;
  const { isListOpen, matches, status } = search;
  const isEmpty = matches.length === 0;
  const isSearching = status === 'loading';
  /** Shows an older match, or with -1 a newer one. */
  const step = (distance: 1 | -1) =>
    showMatch(view, ({ activeIndex }) => (activeIndex + distance + matches.length) % matches.length);
  return (
    <Bar>
      <View style={styles.row}>
        <View style={styles.status} accessibilityLiveRegion="polite">
          {isSearching && isEmpty ? <ActivityIndicator size="small" color={colors.accent} /> : null}
          <Text style={styles.statusText}>{getStatusText(search)}</Text>
          {isSearching && !isEmpty ? <ActivityIndicator size="small" color={colors.accent} /> : null}
        </View>
        <IconButton
          icon="chevron-up"
          size={22}
          hitSlop={8}
          label="Предыдущее"
          disabled={isEmpty}
          onPress={() => step(1)}
        />
        <IconButton
          icon="chevron-down"
          size={22}
          hitSlop={8}
          label="Следующее"
          disabled={isEmpty}
          onPress={() => step(-1)}
        />
        <Button
          variant="link"
          label={isListOpen ? 'В чате' : 'Списком'}
          disabled={isEmpty}
          onPress={() =>
            isListOpen
              ? showMatch(view, ({ activeIndex }) => activeIndex)
              : changeSearch(view, () => ({ isListOpen: true }))
          }
        />
      </View>
    </Bar>
  );
}

const NO_MATCHES = { loading: 'Поиск…', error: 'Нет соединения', success: 'Ничего не найдено' };

function getStatusText({ query, matches, activeIndex, status }: ChatSearch): string {
  if (!query.trim()) return 'Введите текст для поиска';
  if (matches.length === 0) return NO_MATCHES[status];
  return `${activeIndex + 1} из ${matches.length}${status === 'loading' ? '+' : ''}`;
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 20, paddingHorizontal: 16, minHeight: 28 },
  status: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: 8 },
  statusText: { color: colors.textSecondary, fontSize: 14 },
}));
