import { useMemo, useState } from 'react';
import { FlatList, Pressable, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { type OpenGroup, useOpenGroups } from '@/features/groups/joining/open-groups';
import { HandleRow } from '@/features/people/handle-row';
import { resolveAvatarUri } from '@/model/people';
import { normalizeSearchQuery } from '@/model/search-query';
import type { UserSummary } from '@/model/types/people';
import type { LocalConversationRecord } from '@/storage/types';
import { useAuthStore } from '@/store/auth-store';
import { useBotInfos, useBotStore } from '@/store/bot-store';
import { contactsStatus, useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useSpacesStore } from '@/store/spaces-store';
import { hitArea } from '@/ui/hit-area';
import { swipedListStyle } from '@/ui/horizontal-swipe-props';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { ListNotice } from '@/ui/list-notice';
import { SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { PageCarousel, useCarousel } from '@/ui/page-carousel';
import { makeStyles } from '@/ui/theme/make-styles';
import { UserListItem } from '@/ui/user-row';
import { BotAppButton } from '../bot-app-button';
import { ChatListItem } from '../chat-row';
import { matchMessageTexts } from './message-matches';
import { OpenGroupRow } from './open-group-row';
import {
  buildSearchEntries,
  findMatchingBots,
  type SearchEntry,
  type SectionId,
  shouldSearchMessages,
} from './search-entries';
import { SEARCH_TABS, SearchPillTabs, type SearchTab } from './search-pill-tabs';
import { useDirectorySearch, useMessageTexts, useSpaceMembers } from './use-search-sources';
import { useSuggestedBots } from './use-suggested-bots';

const AVATAR_SIZE = 44;
const MESSAGE_LIMIT = 50;
const NO_GROUPS: OpenGroup[] = [];

export interface SearchResultsProps {
  query: string;
  tab: SearchTab;
  onChooseTab(tab: SearchTab): void;
  width: number;
  topInset: number;
  onOpenChat(chat: LocalConversationRecord, messageId?: string): void;
  onOpenPerson(user: UserSummary, spaceId?: string | null): void;
  onLongPressRow(chat: LocalConversationRecord, pageY: number): void;
  /** Called when the profile or channel with the typed username was opened. */
  onUsernameOpened(): void;
  /** Called when the user has joined a group. */
  onJoined(): void;
  /** Called when the typed text was the phrase of the hidden folder. */
  onHiddenChatsRevealed(): void;
}

const TAB_IDS = SEARCH_TABS.map(({ id }) => id);

/** Matching chats, people and messages; suggested people while the query is empty. */
export function SearchResults(props: SearchResultsProps) {
  const { query, tab, onChooseTab, width, topInset } = props;
  const styles = useStyles();
  const sources = useSources(props);
  const carousel = useCarousel({
    order: TAB_IDS,
    activeId: tab,
    onChoose: (id) => onChooseTab(id as SearchTab),
    width,
    focused: true,
  });
  return (
    // With an empty query, the search stays open only while its field is focused.
    <View style={[styles.surface, { paddingTop: topInset }]} {...keepFocusOnPress}>
      <SearchPillTabs tabs={SEARCH_TABS} value={tab} onChange={onChooseTab} />
      <PageCarousel
        carousel={carousel}
        renderPage={(id) => (
          // Clearing the query collapses the sections again.
          <ResultPage key={query ? 'typed' : 'empty'} {...props} tab={id as SearchTab} sources={sources} />
        )}
      />
    </View>
  );
}

function useSources({ query, tab, onHiddenChatsRevealed }: SearchResultsProps) {
  const normalizedQuery = normalizeSearchQuery(query);
  const conversations = useConversationListStore((state) => state.conversations);
  const descriptionById = useConversationListStore((state) => state.descriptionById);
  const contacts = useContactsStore((state) => state.contacts);
  const activeSpaceId = useSpacesStore((state) => state.activeSpaceId);
  const members = useSpaceMembers();
  const ownId = useAuthStore((state) => state.user?.id ?? null);
  const openGroups = useOpenGroups();
  const texts = useMessageTexts(normalizedQuery !== '');
  const directory = useDirectorySearch(query, onHiddenChatsRevealed);
  const suggested = useSuggestedBots(showsBots(tab) ? tab : null);
  const matches = useMemo(() => {
    if (!shouldSearchMessages(normalizedQuery)) return [];
    // Exclude hidden and archived chats first, so that they do not use up the limit.
    const listedIds = new Set(conversations.map(({ conversationId }) => conversationId));
    const visibleTexts = texts.filter(({ conversationId }) => listedIds.has(conversationId));
    return matchMessageTexts(visibleTexts, normalizedQuery, MESSAGE_LIMIT);
  }, [texts, normalizedQuery, conversations]);
  const sources = {
    text: query,
    query: normalizedQuery,
    conversations,
    descriptionById,
    contacts,
    activeSpaceId,
    members,
    ownId,
    openGroups: openGroups.value ?? NO_GROUPS,
    openGroupsStatus: openGroups.status,
    directory,
    matches,
    suggestedBots: suggested.bots,
    suggestedStatus: suggested.status,
    loadMoreBots: suggested.loadMore,
  };
  return { ...sources, botCards: useBotCards(showsBots(tab) ? sources : null) };
}

const showsBots = (tab: SearchTab): tab is 'apps' | 'bots' => tab === 'apps' || tab === 'bots';

/** Loads the cards of the bots that were found. Returns all loaded cards. */
function useBotCards(sources: Parameters<typeof findMatchingBots>[0] | null) {
  const bots = sources && findMatchingBots(sources);
  useBotInfos(bots ? [...bots.chatsByBotId.keys(), ...bots.botsWithoutChat.map(({ id }) => id)] : []);
  return useBotStore(({ byKey }) => byKey);
}

type Sources = ReturnType<typeof useSources>;

const EMPTY_TEXTS: Record<SearchTab, string> = {
  chats: 'Пока нет контактов',
  channels: 'Публичных каналов пока нет',
  apps: 'Приложений пока нет',
  bots: 'Введите имя бота',
};

function ResultPage({ sources, ...props }: SearchResultsProps & { sources: Sources }) {
  const { bottom } = useSafeAreaInsets();
  const peopleStatus = useContactsStore(contactsStatus);
  const [expanded, setExpanded] = useState<ReadonlySet<SectionId>>(new Set());
  const toggle = (section: SectionId) => {
    const newExpanded = new Set(expanded);
    if (expanded.has(section)) newExpanded.delete(section);
    else newExpanded.add(section);
    setExpanded(newExpanded);
  };
  const chatsStatus = sources.query ? sources.openGroupsStatus : peopleStatus;
  return (
    <FlatList
      style={swipedListStyle}
      data={buildSearchEntries(props.tab, { ...sources, expanded })}
      keyExtractor={({ key }) => key}
      renderItem={({ item }) => <Entry entry={item} onToggle={toggle} {...props} />}
      contentContainerStyle={{ paddingBottom: bottom + 12 }}
      {...SEARCHABLE_LIST_PROPS}
      // Dismissing the keyboard would close an empty search.
      keyboardDismissMode={props.query.trim() ? SEARCHABLE_LIST_PROPS.keyboardDismissMode : 'none'}
      onEndReachedThreshold={0.5}
      onEndReached={showsBots(props.tab) && !sources.query ? sources.loadMoreBots : undefined}
      ListEmptyComponent={
        <ListNotice status={props.tab === 'chats' ? chatsStatus : undefined}>
          {sources.query ? 'Ваш поиск не дал результатов' : EMPTY_TEXTS[props.tab]}
        </ListNotice>
      }
    />
  );
}

interface EntryProps extends SearchResultsProps {
  entry: SearchEntry;
  onToggle(section: SectionId): void;
}

function Entry(props: EntryProps) {
  const { entry, onToggle, onOpenChat, onOpenPerson, onLongPressRow, onUsernameOpened, onJoined } = props;
  const styles = useStyles();
  switch (entry.kind) {
    case 'header':
      return <SectionHeader entry={entry} onToggle={onToggle} />;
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
      return <PersonRow entry={entry} onOpenPerson={onOpenPerson} />;
    case 'handle':
      return <HandleRow handle={entry.handle} onOpened={onUsernameOpened} />;
    case 'group':
      return <OpenGroupRow group={entry.group} onJoined={onJoined} />;
    case 'loading':
    case 'error':
      return <ListNotice status={entry.kind} style={styles.status} />;
  }
}

interface PersonRowProps {
  entry: Extract<SearchEntry, { kind: 'person' }>;
  onOpenPerson: SearchResultsProps['onOpenPerson'];
}

function PersonRow({ entry: { user, spaceId, subtitle, hasApp }, onOpenPerson }: PersonRowProps) {
  const alias = useContactsStore((state) => state.contactsById[user.id]?.displayAlias);
  const activeSpaceId = useSpacesStore((state) => state.activeSpaceId);
  return (
    <UserListItem
      user={user}
      contactAlias={alias}
      showHandle
      subtitle={subtitle}
      trailing={
        hasApp ? <BotAppButton botUserId={user.id} botAvatarUri={resolveAvatarUri(user)} /> : undefined
      }
      avatarSize={AVATAR_SIZE}
      spaceId={spaceId === undefined ? activeSpaceId : spaceId}
      onPress={() => onOpenPerson(user, spaceId)}
    />
  );
}

interface SectionHeaderProps {
  entry: Extract<SearchEntry, { kind: 'header' }>;
  onToggle(section: SectionId): void;
}

function SectionHeader({ entry: { label, section, isExpanded }, onToggle }: SectionHeaderProps) {
  const styles = useStyles();
  return (
    <View style={styles.header}>
      <Text style={styles.headerText} accessibilityRole="header">
        {label}
      </Text>
      {section ? (
        <Pressable {...hitArea(10)} onPress={() => onToggle(section)} accessibilityRole="button">
          <Text style={styles.toggle}>{isExpanded ? 'Свернуть' : 'Показать больше'}</Text>
        </Pressable>
      ) : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  surface: { flex: 1, overflow: 'hidden', backgroundColor: colors.surface },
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
  status: { paddingVertical: 16 },
}));
