import { Stack } from 'expo-router';
import { useState } from 'react';
import { Pressable, SectionList, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { InviteLabel, InviteLinkDialog } from '@/features/communities/joining/add-member-controls';
import { findBotCandidates, findMemberCandidates } from '@/features/communities/joining/member-candidates';
import { useDebouncedUserSearch } from '@/features/people/use-debounced-user-search';
import type { UserSummary } from '@/model/types/people';
import { contactsStatus, useContactsStore } from '@/store/contacts-store';
import { useChatsInStableOrder } from '@/store/stable-chat-order';
import { Button } from '@/ui/button';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { ErrorLine } from '@/ui/error-line';
import { ListNotice } from '@/ui/list-notice';
import { ListSearchField, SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { UserListItem } from '@/ui/user-row';
import { useSpaceInvites } from './joining/use-space-invites';
import { useSuggestedBots } from './joining/use-suggested-bots';

type Invites = ReturnType<typeof useSpaceInvites>;

const COLLAPSED_BOT_COUNT = 5;

/** Invites people to a space, or adds a bot. */
export function SpaceAddMemberScreen() {
  const styles = useStyles();
  const invites = useSpaceInvites();
  const { managedSpace, isAddingBots } = invites;
  const title = isAddingBots ? 'Добавить бота' : 'Добавить участника';
  return (
    <DetailPopupFrame title={title}>
      <Stack.Screen options={{ title }} />
      <View style={styles.screen}>
        {managedSpace ? (
          <Candidates invites={invites} memberIds={managedSpace.memberIds} />
        ) : (
          <LoadingPlaceholder {...invites.loadError} style={styles.waiting} />
        )}
        <InviteLinkDialog adding={invites} where="в пространства" />
      </View>
    </DetailPopupFrame>
  );
}

function useCandidates(isAddingBots: boolean, memberIds: ReadonlySet<string>, query: string) {
  const contacts = useContactsStore((state) => state.contacts);
  const contactsLoadStatus = useContactsStore(contactsStatus);
  const chats = useChatsInStableOrder();
  const search = useDebouncedUserSearch(query);
  const suggested = useSuggestedBots(isAddingBots);
  const isMember = (id: string) => memberIds.has(id);
  const suggestions = isAddingBots
    ? findBotCandidates(chats, isMember, query)
    : findMemberCandidates([], contacts, isMember, query);
  const knownIds = new Set(suggestions.map(({ id }) => id));
  const isSuggesting = isAddingBots && query.trim() === '';
  const others = (isSuggesting ? suggested.bots : search.results).filter(
    ({ id, isBot }) => Boolean(isBot) === isAddingBots && !isMember(id) && !knownIds.has(id),
  );
  const othersStatus = isSuggesting ? suggested.status : search.status;
  return {
    suggestions,
    others,
    isSuggesting,
    status: contactsLoadStatus === 'success' ? othersStatus : contactsLoadStatus,
    loadMore: isSuggesting ? suggested.loadMore : undefined,
  };
}

function Candidates({ invites, memberIds }: { invites: Invites; memberIds: ReadonlySet<string> }) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const aliases = useContactsStore((state) => state.contactsById);
  const [query, setQuery] = useState('');
  const [showsAll, setShowsAll] = useState(false);
  const { isAddingBots, addedIds, addingIds, isAddingAll, addOne } = invites;
  const candidates = useCandidates(isAddingBots, memberIds, query);
  const uninvited = isAddingBots ? [] : candidates.suggestions.filter(({ id }) => !addedIds.has(id));
  const isCollapsible = isAddingBots && candidates.suggestions.length > COLLAPSED_BOT_COUNT;
  const sections = [
    {
      title: 'Ваши боты',
      isCollapsible,
      data:
        isCollapsible && !showsAll
          ? candidates.suggestions.slice(0, COLLAPSED_BOT_COUNT)
          : candidates.suggestions,
    },
    {
      title: candidates.isSuggesting ? 'Вам может быть интересно' : 'Глобальный поиск',
      isCollapsible: false,
      data: candidates.others,
    },
  ].filter(({ data }) => data.length > 0);
  return (
    <SectionList
      sections={sections}
      keyExtractor={({ id }) => id}
      {...SEARCHABLE_LIST_PROPS}
      stickySectionHeadersEnabled={false}
      contentContainerStyle={{ paddingBottom: bottom + 16 }}
      onEndReached={candidates.loadMore}
      onEndReachedThreshold={0.5}
      ListHeaderComponent={
        <>
          <ListSearchField
            value={query}
            onChangeText={setQuery}
            placeholder={isAddingBots ? 'Найти бота по имени или username' : 'Имя, username или телефон'}
          />
          <ErrorLine text={invites.error} style={styles.error} />
          {uninvited.length > 0 ? (
            <Button
              label={`Пригласить всех (${uninvited.length})`}
              busy={isAddingAll}
              style={styles.all}
              onPress={() => invites.addAll(uninvited)}
            />
          ) : null}
        </>
      }
      ListEmptyComponent={
        <ListNotice status={candidates.status}>
          {isAddingBots ? 'Ботов не нашли' : 'Никого не нашли по этому запросу'}
        </ListNotice>
      }
      renderSectionHeader={({ section }) =>
        isAddingBots ? (
          <View style={styles.heading}>
            <Text style={styles.headingText}>{section.title}</Text>
            {section.isCollapsible ? (
              <Pressable
                style={pressFade(null)}
                accessibilityRole="button"
                onPress={() => setShowsAll(!showsAll)}
              >
                <Text style={styles.link}>{showsAll ? 'Свернуть' : 'Показать больше'}</Text>
              </Pressable>
            ) : null}
          </View>
        ) : null
      }
      renderItem={({ item }: { item: UserSummary }) => (
        <UserListItem
          user={item}
          contactAlias={aliases[item.id]?.displayAlias}
          disabled={isAddingAll || addingIds.has(item.id) || addedIds.has(item.id)}
          onPress={() => void addOne(item)}
          trailing={
            isAddingBots ? null : addedIds.has(item.id) ? (
              <Text style={styles.invited}>Приглашение отправлено</Text>
            ) : (
              <InviteLabel busy={addingIds.has(item.id)} />
            )
          }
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
    flexDirection: 'row',
    justifyContent: 'space-between',
    paddingHorizontal: 16,
    paddingVertical: 8,
  },
  headingText: { color: colors.textSecondary, fontSize: 13, lineHeight: 18, fontWeight: '600' },
  invited: { color: colors.textSecondary, fontSize: 13 },
  link: { color: colors.accent, fontSize: 13, fontWeight: '600' },
}));
