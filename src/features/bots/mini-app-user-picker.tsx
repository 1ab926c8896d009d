import Feather from '@expo/vector-icons/Feather';
import { useMemo, useState } from 'react';
import { FlatList, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useDebouncedUserSearch } from '@/features/people/use-debounced-user-search';
import { resolveContactName } from '@/model/people';
import { normalizeSearchQuery } from '@/model/search-query';
import type { MiniAppSharedUser, MiniAppUsersRequest } from '@/model/types/bots';
import type { UserSummary } from '@/model/types/people';
import { useAuthStore } from '@/store/auth-store';
import { useContactsStore } from '@/store/contacts-store';
import { useInitialChats } from '@/store/stable-chat-order';
import { Button } from '@/ui/button';
import { ListNotice } from '@/ui/list-notice';
import { ListSearchField, SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { SectionLabel } from '@/ui/section-label';
import { Sheet } from '@/ui/sheet';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { UserListItem } from '@/ui/user-row';
import { findMatchingPeople, listKnownPeople } from './picker-people';

interface MiniAppUserPickerProps {
  /** The sheet is open while this is set. */
  request: MiniAppUsersRequest | null;
  /** Null when closed without a choice. */
  onDone(users: MiniAppSharedUser[] | null): void;
}

/** Sheet for picking the users a mini app asks for. */
export function MiniAppUserPicker({ request, onDone }: MiniAppUserPickerProps) {
  // Keeps the last request rendered while the sheet slides out. Each request starts with fresh state.
  const [{ shownRequest, requestNumber }, setShown] = useState({ shownRequest: request, requestNumber: 0 });
  if (request && request !== shownRequest)
    setShown({ shownRequest: request, requestNumber: requestNumber + 1 });
  return (
    <Sheet
      size="tall"
      visible={request !== null}
      title={shownRequest?.title || 'Выбрать пользователей'}
      onClosed={() => onDone(null)}
    >
      {shownRequest ? <PeopleList key={requestNumber} request={shownRequest} onDone={onDone} /> : null}
    </Sheet>
  );
}

interface PeopleListProps {
  request: MiniAppUsersRequest;
  onDone(users: MiniAppSharedUser[]): void;
}

function usePeople({ excludeUserIds }: MiniAppUsersRequest, query: string) {
  const ownId = useAuthStore((state) => state.user?.id);
  const chats = useInitialChats();
  const contacts = useContactsStore((state) => state.contacts);
  const contactsById = useContactsStore((state) => state.contactsById);
  const excludedIds = useMemo(
    () => new Set([...(excludeUserIds ?? []), ...(ownId ? [ownId] : [])]),
    [excludeUserIds, ownId],
  );
  const knownUsers = useMemo(
    () => listKnownPeople({ chats, contacts }, excludedIds),
    [chats, contacts, excludedIds],
  );
  const search = useDebouncedUserSearch(query);
  const getAlias = (userId: string) => contactsById[userId]?.displayAlias;
  return {
    people: findMatchingPeople(query, knownUsers, search.results, getAlias, excludedIds),
    status: search.status,
    getAlias,
  };
}

function PeopleList({ request, onDone }: PeopleListProps) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const [query, setQuery] = useState('');
  const [picked, setPicked] = useState<UserSummary[]>([]);
  const { people, status, getAlias } = usePeople(request, query);
  const hasQuery = normalizeSearchQuery(query) !== '';
  const isPicked = (user: UserSummary) => picked.some(({ id }) => id === user.id);
  const isMaxReached = picked.length >= request.maxQuantity;

  const toggle = (user: UserSummary) => {
    if (isPicked(user)) setPicked(picked.filter(({ id }) => id !== user.id));
    else if (!isMaxReached) setPicked([...picked, user]);
  };
  const submit = () =>
    onDone(
      picked.map((user) => ({
        id: user.id,
        ...(user.username ? { username: user.username } : null),
        display_name: resolveContactName(user, getAlias(user.id)),
      })),
    );
  const label = request.buttonText || 'Выбрать пользователей';
  return (
    <>
      <ListSearchField value={query} onChangeText={setQuery} placeholder="Поиск" raised />
      <FlatList
        style={styles.list}
        data={people}
        extraData={picked}
        keyExtractor={({ id }) => id}
        {...SEARCHABLE_LIST_PROPS}
        ListHeaderComponent={
          !hasQuery && people.length > 0 ? (
            <View style={styles.header}>
              <SectionLabel>Частые контакты</SectionLabel>
            </View>
          ) : undefined
        }
        ListEmptyComponent={
          <ListNotice status={status}>
            {hasQuery ? 'Никого не нашли' : 'Найдите людей через поиск по имени или @нику'}
          </ListNotice>
        }
        renderItem={({ item }) => (
          <UserListItem
            showPresence
            user={item}
            contactAlias={getAlias(item.id)}
            disabled={isMaxReached && !isPicked(item)}
            trailing={<CheckMark isOn={isPicked(item)} />}
            onPress={() => toggle(item)}
          />
        )}
      />
      <View style={[styles.bar, { paddingBottom: bottom + 12 }]}>
        <Button
          label={picked.length > 0 ? `${label} (${picked.length})` : label}
          disabled={picked.length === 0}
          onPress={submit}
        />
      </View>
    </>
  );
}

function CheckMark({ isOn }: { isOn: boolean }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={[styles.mark, isOn && styles.markOn]}>
      {isOn ? <Feather name="check" size={14} color={colors.onAccent} /> : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  list: { flex: 1, marginTop: 8 },
  header: { paddingHorizontal: 12, paddingTop: 8 },
  bar: { paddingHorizontal: 16, paddingTop: 10 },
  mark: {
    width: 24,
    height: 24,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: colors.border,
    borderRadius: 12,
  },
  markOn: { borderColor: colors.accent, backgroundColor: colors.accent },
}));
