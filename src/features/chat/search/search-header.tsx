import { type ComponentRef, useEffect, useRef } from 'react';
import { TextInput, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEscapeKey } from '@/ui/back-press';
import { useHasLeftScreen } from '@/ui/cover';
import { IconButton } from '@/ui/icon-button';
import { ClearSearchButton } from '@/ui/list-search-field';
import { isMouseDevice } from '@/ui/pointer';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CHAT_CHROME_HEADER_HEIGHT } from '@/ui/wide-layout';
import { useChatState, useChatView } from '../chat-view';
import { changeSearch, closeChatSearch } from './open-search';
import { runSearch } from './run-search';

/** Replaces the chat header while the chat is being searched. */
export function SearchHeader() {
  const styles = useStyles();
  const { colors } = useTheme();
  const { top } = useSafeAreaInsets();
  const view = useChatView();
  const query = useChatState(({ search }) => search?.query ?? '');
  const isChannel = useChatState(({ detail }) => Boolean(detail?.isChannel));
  const placeholder = isChannel ? 'Поиск по каналу' : 'Поиск по чату';
  const setQuery = (text: string) => changeSearch(view, () => ({ query: text }));
  useEffect(() => runSearch(view, query), [view, query]);
  useEscapeKey(true, () => closeChatSearch(view));
  const field = useRef<ComponentRef<typeof TextInput>>(null);
  // In a wide window, the page that started the search still covers the field when it mounts.
  const isCovered = useHasLeftScreen();
  useEffect(() => {
    if (!isCovered && isMouseDevice()) field.current?.focus();
  }, [isCovered]);
  return (
    <View style={[styles.header, { height: top + CHAT_CHROME_HEADER_HEIGHT, paddingTop: top }]}>
      <IconButton
        icon="arrow-left"
        size={22}
        hitSlop={8}
        label="Закрыть поиск"
        onPress={() => closeChatSearch(view)}
      />
      <View style={styles.field}>
        <TextInput
          ref={field}
          autoFocus
          style={styles.input}
          value={query}
          onChangeText={setQuery}
          placeholder={placeholder}
          placeholderTextColor={colors.textSecondary}
          accessibilityLabel={placeholder}
          autoCapitalize="none"
          returnKeyType="search"
        />
        {query ? <ClearSearchButton onPress={() => setQuery('')} /> : null}
      </View>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    paddingHorizontal: 16,
    borderBottomWidth: 1,
    borderBottomColor: colors.border,
    backgroundColor: colors.surface,
  },
  field: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 14,
    borderRadius: 20,
    backgroundColor: colors.searchField,
  },
  input: { flex: 1, minWidth: 0, paddingVertical: 10, color: colors.text, fontSize: 16, outlineWidth: 0 },
}));
