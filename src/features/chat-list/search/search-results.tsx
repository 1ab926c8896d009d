import { useState } from 'react';
import { ActivityIndicator, FlatList, Pressable, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { normalizeSearchQuery } from '@/features/people/search-query';
import type { UserSummary } from '@/messaging/types';
import type { LocalConversationRecord } from '@/storage/types';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useSpacesStore } from '@/store/spaces-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { UserListItem } from '@/ui/user-row';
import { ChatListItem } from '../chat-row';
import { matchMessageTexts } from './message-matches';
import {
  type SearchEntry,
  type SectionId,
  searchEntries,
  searchesMessages,
  suggestionEntries,
} from './search-entries';
import { useDirectorySearch, useMessageTexts, useSpaceMembers } from './use-search-sources';

const AVATAR_SIZE = 44;
const MESSAGE_LIMIT = 50;

export interface SearchResultsProps {
  query: string;
  topInset: number;
  onOpenChat(chat: LocalConversationRecord, messageId?: string): void;
  onOpenPerson(user: UserSummary, spaceId?: string | null): void;
  onLongPressRow(chat: LocalConversationRecord, pageY: number): void;
  /** The text was the phrase of the hidden folder. */
  onRevealed(): void;
}

/** Chats, people and messages that match; before anything is typed, people one may want to write to. */
export function SearchResults(props: SearchResultsProps) {
  const { query, topInset } = props;
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const [expanded, setExpanded] = useState<ReadonlySet<SectionId>>(new Set());
  const entries = useEntries(props, expanded);
  const toggle = (section: SectionId) => {
    const next = new Set(expanded);
    if (!next.delete(section)) next.add(section);
    setExpanded(next);
  };
  return (
    <FlatList
      style={styles.list}
      data={entries}
      keyExtractor={({ key }) => key}
      renderItem={({ item }) => <Entry entry={item} onToggle={toggle} {...props} />}
      contentContainerStyle={{ paddingTop: topInset, paddingBottom: bottom + 12 }}
      keyboardShouldPersistTaps="handled"
      keyboardDismissMode="on-drag"
      ListEmptyComponent={
        <Text style={styles.empty}>
          {query.trim() ? 'Ваш поиск не дал результатов' : 'Пока нет контактов'}
        </Text>
      }
    />
  );
}

function useEntries(
  { query, onRevealed }: SearchResultsProps,
  expanded: ReadonlySet<SectionId>,
): SearchEntry[] {
  const wanted = normalizeSearchQuery(query);
  const conversations = useConversationListStore((state) => state.conversations);
  const descriptionById = useConversationListStore((state) => state.descriptionById);
  const contacts = useContactsStore((state) => state.contacts);
  const members = useSpaceMembers();
  const texts = useMessageTexts(wanted !== '');
  const directory = useDirectorySearch(query, onRevealed);
  const known = { conversations, contacts, members, expanded };
  if (!wanted) return suggestionEntries(known);
  const matches = searchesMessages(wanted) ? matchMessageTexts(texts, wanted, MESSAGE_LIMIT) : [];
  return searchEntries({ ...known, query: wanted, descriptionById, directory, matches });
}

interface EntryProps extends SearchResultsProps {
  entry: SearchEntry;
  onToggle(section: SectionId): void;
}

function Entry({ entry, onToggle, onOpenChat, onOpenPerson, onLongPressRow }: EntryProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  switch (entry.kind) {
    case 'header':
      return <SectionHeader {...entry} onToggle={onToggle} />;
    case 'chat':
      return (
        <ChatListItem
          conversation={entry.chat}
          subtitleOverride={entry.subtitle}
          avatarSize={AVATAR_SIZE}
          spaceId={entry.chat.type === 'system' ? undefined : entry.chat.spaceId}
          onPress={onOpenChat}
          onLongPress={onLongPressRow}
        />
      );
    case 'message':
      return (
        <ChatListItem
          conversation={entry.chat}
          searchHit={{ ...entry.match, at: entry.match.createdAt }}
          avatarSize={AVATAR_SIZE}
          onPress={(chat) => onOpenChat(chat, entry.match.messageId)}
        />
      );
    case 'person':
      return <PersonRow {...entry} onOpenPerson={onOpenPerson} />;
    case 'loading':
      return <ActivityIndicator style={styles.loading} color={colors.accent} />;
  }
}

interface PersonRowProps {
  user: UserSummary;
  spaceId?: string | null;
  onOpenPerson: SearchResultsProps['onOpenPerson'];
}

function PersonRow({ user, spaceId, onOpenPerson }: PersonRowProps) {
  const alias = useContactsStore((state) => state.contactsById[user.id]?.displayAlias);
  const activeSpaceId = useSpacesStore((state) => state.activeSpaceId);
  return (
    <UserListItem
      user={user}
      contactAlias={alias}
      showHandle
      avatarSize={AVATAR_SIZE}
      spaceId={spaceId === undefined ? activeSpaceId : spaceId}
      onPress={() => onOpenPerson(user, spaceId)}
    />
  );
}

interface SectionHeaderProps {
  label: string;
  section?: SectionId;
  isExpanded?: boolean;
  onToggle(section: SectionId): void;
}

function SectionHeader({ label, section, isExpanded, onToggle }: SectionHeaderProps) {
  const styles = useStyles();
  return (
    <View style={styles.header}>
      <Text style={styles.headerText} accessibilityRole="header">
        {label}
      </Text>
      {section ? (
        <Pressable hitSlop={10} onPress={() => onToggle(section)} accessibilityRole="button">
          <Text style={styles.toggle}>{isExpanded ? 'Свернуть' : 'Показать больше'}</Text>
        </Pressable>
      ) : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  list: { flex: 1, backgroundColor: colors.surface },
  header: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    paddingHorizontal: 16,
    paddingTop: 16,
    paddingBottom: 6,
  },
  headerText: {
    color: colors.textSecondary,
    fontSize: 12,
    lineHeight: 16,
    fontWeight: '600',
    textTransform: 'uppercase',
  },
  toggle: { color: colors.accent, fontSize: 13, lineHeight: 16 },
  loading: { paddingVertical: 16 },
  empty: {
    paddingHorizontal: 32,
    paddingVertical: 48,
    color: colors.textSecondary,
    fontSize: 15,
    lineHeight: 22,
    textAlign: 'center',
  },
}));
