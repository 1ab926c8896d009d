import { FlatList, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { ErrorLine } from '@/ui/error-line';
import { ListNotice } from '@/ui/list-notice';
import { ListSearchField, SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { makeStyles } from '@/ui/theme/make-styles';
import { ChatListItem, createGetItemLayout } from '../chat-row';
import { Separator } from '../space-chat-list';
import { SpaceSwitcherChips } from '../space-switcher-chips';
import type { ChatPicker } from './use-chat-picker';

const getItemLayout = createGetItemLayout(0);
const ignorePress = () => {};

interface ChatPickerListProps {
  picker: ChatPicker;
  /** Locks the selection. */
  busy: boolean;
  error: string | null;
  /** Displayed when there are no chats at all. */
  emptyText: string;
  /** Lets a tap select a chat while the keyboard is open, instead of only closing the keyboard. */
  keepsKeyboard?: boolean;
}

export function ChatPickerList(props: ChatPickerListProps) {
  const { picker, busy, error, emptyText, keepsKeyboard } = props;
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const { hasCandidates, visibleChats, chosenIds, toggle, query, setQuery, spaceId, setSpaceId } = picker;
  const noMatchText = query.trim() ? 'Ничего не найдено' : 'В этом пространстве нет чатов';
  const notice = hasCandidates ? noMatchText : emptyText;
  return (
    <View style={styles.picker}>
      <ErrorLine text={error} style={styles.error} />
      {hasCandidates ? (
        // Wrapped in one view: the scrollable row of chips would otherwise shrink in favour of the list.
        <View>
          <ListSearchField
            value={query}
            onChangeText={setQuery}
            placeholder="Поиск чатов"
            onClear={() => setQuery('')}
          />
          <SpaceSwitcherChips selectedId={spaceId} onSelect={setSpaceId} />
        </View>
      ) : null}
      <FlatList
        data={visibleChats}
        extraData={chosenIds}
        keyExtractor={(chat) => chat.conversationId}
        renderItem={({ item }) => (
          <ChatListItem
            conversation={item}
            checked={chosenIds.includes(item.conversationId)}
            onPress={busy ? ignorePress : toggle}
          />
        )}
        getItemLayout={getItemLayout}
        ItemSeparatorComponent={Separator}
        ListEmptyComponent={<ListNotice>{notice}</ListNotice>}
        {...SEARCHABLE_LIST_PROPS}
        keyboardShouldPersistTaps={keepsKeyboard ? 'always' : 'never'}
        contentContainerStyle={{ paddingBottom: chosenIds.length > 0 ? 0 : bottom }}
      />
    </View>
  );
}

const useStyles = makeStyles(() => ({
  picker: { flex: 1 },
  error: { paddingHorizontal: 16, paddingTop: 10, textAlign: 'center' },
}));
