import Feather from '@expo/vector-icons/Feather';
import { useEffect } from 'react';
import { FlatList, Pressable, Text, View } from 'react-native';
import { formatClockTime, formatDateSeparator } from '@/model/times';
import { type HistorySearchMatch, useMessageStore } from '@/store/message-store';
import { ListNotice } from '@/ui/list-notice';
import { SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatState, useChatView } from '../chat-view';
import { useLoadMissingNames } from '../people/use-chat-people';
import { showMatch } from './open-search';

const NONE: HistorySearchMatch[] = [];

/** Lists all matches in place of the timeline. */
export function SearchResults() {
  const styles = useStyles();
  const { store } = useChatView();
  const matches = useChatState(({ search }) => search?.matches) ?? NONE;
  // People who have left the group are no longer among its members.
  useLoadMissingNames(matches.map(({ senderId }) => senderId));
  // Messages that arrive while the list covers the timeline must stay unread.
  useEffect(() => {
    store.setState({ atLiveEnd: false });
    useMessageStore.getState().setActiveConversationAtBottom(false);
  }, [store]);
  return (
    <FlatList
      style={styles.list}
      data={matches}
      keyExtractor={({ messageId }) => messageId}
      renderItem={({ item, index }) => <Result match={item} index={index} />}
      {...SEARCHABLE_LIST_PROPS}
      ListEmptyComponent={<NoResults />}
    />
  );
}

function NoResults() {
  const status = useChatState(({ search }) => search?.status);
  const isEmpty = useChatState(({ search }) => !search?.query.trim());
  if (isEmpty) return null;
  return <ListNotice status={status}>Ничего не найдено</ListNotice>;
}

function Result({ match, index }: { match: HistorySearchMatch; index: number }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const view = useChatView();
  const { snippet, matchStart, matchLength, createdAt, matchedIn } = match;
  const end = matchStart + matchLength;
  return (
    <Pressable
      accessibilityRole="button"
      style={({ pressed }) => [styles.result, pressed && styles.pressed]}
      onPress={() => showMatch(view, () => index)}
    >
      <View style={styles.icon}>
        <Feather
          name={matchedIn === 'attachment' ? 'file' : 'message-circle'}
          size={16}
          color={colors.textSecondary}
        />
      </View>
      <View style={styles.texts}>
        <View style={styles.top}>
          <Text style={styles.sender} numberOfLines={1}>
            {useSenderName(match)}
          </Text>
          <Text style={styles.date}>
            {formatDateSeparator(createdAt)}, {formatClockTime(createdAt)}
          </Text>
        </View>
        <Text style={styles.snippet} numberOfLines={2}>
          {snippet.slice(0, matchStart)}
          <Text style={styles.match}>{snippet.slice(matchStart, end)}</Text>
          {snippet.slice(end)}
        </Text>
      </View>
    </Pressable>
  );
}

function useSenderName({ isOwn, senderId }: HistorySearchMatch): string {
  const isGroup = useChatState(({ detail }) => detail?.type === 'group');
  const peerId = useChatState(({ detail }) => detail?.participant?.id);
  const isByMember = isGroup && senderId !== null;
  const name = useChatState(({ people }) => people.names[(isByMember ? senderId : peerId) ?? '']);
  if (isOwn) return 'Вы';
  return name ?? (isByMember ? 'Участник' : 'Собеседник');
}

const useStyles = makeStyles((colors) => ({
  list: { flex: 1, backgroundColor: colors.background },
  result: { flexDirection: 'row', gap: 12, paddingHorizontal: 16, paddingVertical: 10 },
  pressed: { backgroundColor: colors.surface },
  icon: {
    width: 32,
    height: 32,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 16,
    backgroundColor: colors.surfaceElevated,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  top: { flexDirection: 'row', alignItems: 'baseline', gap: 8 },
  sender: { flex: 1, color: colors.text, fontSize: 15, fontWeight: '600' },
  date: { color: colors.textSecondary, fontSize: 12 },
  snippet: { color: colors.textSecondary, fontSize: 14, lineHeight: 19 },
  match: { color: colors.text, fontWeight: '700' },
}));
