import { Stack } from 'expo-router';
import { useState } from 'react';
import { ActivityIndicator, FlatList, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useDebouncedUserSearch } from '@/features/people/use-debounced-user-search';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { Button } from '@/ui/button';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { ListSearchField } from '@/ui/list-search-field';
import { makeStyles } from '@/ui/theme/make-styles';
import { UserListItem } from '@/ui/user-row';
import { InviteLabel, LinkInstead } from './joining/adding-parts';
import { botCandidates, memberCandidates } from './joining/member-candidates';
import { useNewMembers } from './joining/use-new-members';

type NewMembers = ReturnType<typeof useNewMembers>;

/** Adds people to a group or channel, or bots. */
export function AddMemberScreen() {
  const styles = useStyles();
  const adding = useNewMembers();
  const title = adding.wantsBots ? 'Добавить бота' : 'Добавить участника';
  return (
    <DetailPopupFrame title={title}>
      <Stack.Screen options={{ title }} />
      <View style={styles.screen}>
        {adding.group ? <Candidates adding={adding} /> : <ActivityIndicator style={styles.waiting} />}
        <LinkInstead adding={adding} where="в группы" />
      </View>
    </DetailPopupFrame>
  );
}

/** People of the space and contacts once they are known; else whom the directory finds. */
function useFoundUsers({ group, spacePeople, wantsBots, addedIds }: NewMembers, query: string) {
  const contacts = useContactsStore((state) => state.contacts);
  const chats = useConversationListStore((state) => state.conversations);
  const offersPeople = !wantsBots && spacePeople !== null;
  const search = useDebouncedUserSearch(offersPeople ? '' : query);
  const memberIds = new Set(group?.members?.map(({ userId }) => userId));
  const isTaken = (id: string) => memberIds.has(id) || addedIds.has(id);
  if (offersPeople) {
    return { offersPeople, users: memberCandidates(spacePeople, contacts, isTaken, query), search };
  }
  const known = wantsBots ? botCandidates(chats, isTaken, query) : [];
  const found = search.results.filter(
    ({ id, isBot }) => Boolean(isBot) === wantsBots && !isTaken(id) && !known.some((bot) => bot.id === id),
  );
  return { offersPeople, users: [...known, ...found], search };
}

function Candidates({ adding }: { adding: NewMembers }) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const contacts = useContactsStore((state) => state.contactsById);
  const [query, setQuery] = useState('');
  const { offersPeople, users, search } = useFoundUsers(adding, query);
  const { wantsBots, addingId, isAddingAll, addOne, addAll } = adding;
  const emptyText = offersPeople
    ? 'Некого добавить из участников пространства'
    : query.trim() === ''
      ? wantsBots
        ? 'Введите имя или username бота. Бот станет администратором и сможет публиковать посты'
        : 'Введите email или username, чтобы найти пользователя'
      : search.status === 'error'
        ? 'Не удалось выполнить поиск. Проверьте подключение.'
        : 'Никого не нашли по этому запросу';
  return (
    <FlatList
      data={users}
      keyExtractor={({ id }) => id}
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={{ paddingBottom: bottom + 16 }}
      ListHeaderComponent={
        <>
          <ListSearchField
            value={query}
            onChangeText={setQuery}
            placeholder={
              wantsBots
                ? 'Найти бота по имени или username'
                : offersPeople
                  ? 'Имя, username или телефон'
                  : 'Найти по email или username'
            }
          />
          {adding.error ? (
            <Text style={styles.error} accessibilityRole="alert">
              {adding.error}
            </Text>
          ) : null}
          {offersPeople && users.length > 0 ? (
            <Button
              label={`Пригласить всех (${users.length})`}
              busy={isAddingAll}
              style={styles.all}
              onPress={() => void addAll(users)}
            />
          ) : null}
        </>
      }
      ListEmptyComponent={
        search.status === 'loading' ? (
          <ActivityIndicator style={styles.waiting} />
        ) : (
          <Text style={styles.empty}>{emptyText}</Text>
        )
      }
      renderItem={({ item }) => (
        <UserListItem
          user={item}
          contactAlias={contacts[item.id]?.displayAlias}
          disabled={isAddingAll || addingId === item.id}
          onPress={() => void addOne(item)}
          trailing={offersPeople ? <InviteLabel busy={addingId === item.id} /> : null}
        />
      )}
    />
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  waiting: { marginTop: 40 },
  error: { paddingHorizontal: 16, paddingTop: 8, color: colors.danger, fontSize: 14, lineHeight: 20 },
  all: { marginHorizontal: 16, marginVertical: 8 },
  empty: {
    paddingHorizontal: 32,
    paddingVertical: 40,
    color: colors.textSecondary,
    fontSize: 15,
    lineHeight: 21,
    textAlign: 'center',
  },
}));
