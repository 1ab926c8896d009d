import { Stack } from 'expo-router';
import { useState } from 'react';
import { SectionList, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { InviteLabel, InviteLinkDialog } from '@/features/communities/joining/add-member-controls';
import { findBotCandidates, findMemberCandidates } from '@/features/communities/joining/member-candidates';
import { useDebouncedUserSearch } from '@/features/people/use-debounced-user-search';
import { nonGlobalSpaceId } from '@/model/spaces';
import { useContactsStore } from '@/store/contacts-store';
import { useChatsInStableOrder } from '@/store/stable-chat-order';
import { Button } from '@/ui/button';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { ErrorLine } from '@/ui/error-line';
import { ListNotice } from '@/ui/list-notice';
import { ListSearchField, SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { makeStyles } from '@/ui/theme/make-styles';
import { UserListItem } from '@/ui/user-row';
import { useAddGroupMembers } from './joining/use-add-group-members';

type Adding = ReturnType<typeof useAddGroupMembers>;

/** Adds people or bots to a group or channel. */
export function AddMemberScreen() {
  const styles = useStyles();
  const adding = useAddGroupMembers();
  const title = adding.isAddingBots ? 'Добавить бота' : 'Добавить участника';
  return (
    <DetailPopupFrame title={title}>
      <Stack.Screen options={{ title }} />
      <View style={styles.screen}>
        {adding.group ? (
          <Candidates adding={adding} />
        ) : (
          <LoadingPlaceholder {...adding.loadError} style={styles.waiting} />
        )}
        <InviteLinkDialog adding={adding} where="в группы" />
      </View>
    </DetailPopupFrame>
  );
}

/**
 * Returns suggestions (members of the space and contacts, or the user's bots) and users from the directory.
 * In a space, the directory is searched for bots only.
 */
function useCandidates({ group, spaceMembers, isAddingBots, addedIds }: Adding, query: string) {
  const contacts = useContactsStore((state) => state.contacts);
  const chats = useChatsInStableOrder();
  const canSearchDirectory = isAddingBots || !nonGlobalSpaceId(group);
  const search = useDebouncedUserSearch(canSearchDirectory ? query : '');
  const memberIds = new Set(group?.members?.map(({ userId }) => userId));
  const isExcluded = (id: string) => memberIds.has(id) || addedIds.has(id);
  const suggestions = isAddingBots
    ? findBotCandidates(chats, isExcluded, query)
    : findMemberCandidates(spaceMembers, contacts, isExcluded, query);
  const searchResults = search.results.filter(
    ({ id, isBot }) =>
      Boolean(isBot) === isAddingBots && !isExcluded(id) && !suggestions.some((user) => user.id === id),
  );
  return { canSearchDirectory, suggestions, searchResults, search };
}

function getEmptyText(canSearchDirectory: boolean, isAddingBots: boolean, query: string): string {
  if (!canSearchDirectory) return 'Некого добавить из участников пространства';
  if (query.trim() !== '') return 'Никого не нашли по этому запросу';
  return isAddingBots
    ? 'Введите имя или username бота. Бот станет администратором и сможет публиковать посты'
    : 'Введите email или username, чтобы найти пользователя';
}

function Candidates({ adding }: { adding: Adding }) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const contacts = useContactsStore((state) => state.contactsById);
  const [query, setQuery] = useState('');
  const { canSearchDirectory, suggestions, searchResults, search } = useCandidates(adding, query);
  const { isAddingBots, addedIds, addingIds, isAddingAll, addOne, addAll } = adding;
  const hasAddedResult = search.results.some(({ id }) => addedIds.has(id));
  return (
    <SectionList
      sections={[
        { title: null, data: suggestions },
        { title: isAddingBots ? null : 'Глобальный поиск', data: searchResults },
      ].filter(({ data }) => data.length > 0)}
      keyExtractor={({ id }) => id}
      {...SEARCHABLE_LIST_PROPS}
      stickySectionHeadersEnabled={false}
      contentContainerStyle={{ paddingBottom: bottom + 16 }}
      ListHeaderComponent={
        <>
          <ListSearchField
            value={query}
            onChangeText={setQuery}
            placeholder={isAddingBots ? 'Найти бота по имени или username' : 'Имя, username или телефон'}
          />
          <ErrorLine text={adding.error} style={styles.error} />
          {!isAddingBots && suggestions.length > 0 ? (
            <Button
              label={`Пригласить всех (${suggestions.length})`}
              busy={isAddingAll}
              style={styles.all}
              onPress={() => addAll(suggestions)}
            />
          ) : null}
        </>
      }
      ListEmptyComponent={
        <ListNotice status={search.status}>
          {getEmptyText(canSearchDirectory, isAddingBots, hasAddedResult ? '' : query)}
        </ListNotice>
      }
      renderSectionHeader={({ section }) =>
        section.title ? <Text style={styles.heading}>{section.title}</Text> : null
      }
      renderItem={({ item }) => (
        <UserListItem
          user={item}
          contactAlias={contacts[item.id]?.displayAlias}
          disabled={isAddingAll || addingIds.has(item.id)}
          onPress={() => void addOne(item)}
          trailing={isAddingBots ? null : <InviteLabel busy={addingIds.has(item.id)} />}
        />
      )}
    />
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  waiting: { marginTop: 40 },
  error: { paddingHorizontal: 16, paddingTop: 8 },
  all: { marginHorizontal: 16, marginVertical: 8 },
  heading: {
    paddingHorizontal: 16,
    paddingVertical: 8,
    color: colors.textSecondary,
    fontSize: 13,
    lineHeight: 18,
    fontWeight: '600',
  },
}));
