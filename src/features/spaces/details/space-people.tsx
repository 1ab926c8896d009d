import { useRouter } from 'expo-router';
import { useState } from 'react';
import { ActivityIndicator, FlatList, Pressable, ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { BotsSection } from '@/features/communities/members/bots-section';
import {
  confirmRemoveMember,
  MemberDialogs,
  type MemberTarget,
} from '@/features/communities/members/member-dialogs';
import { MemberRow } from '@/features/communities/members/member-row';
import { isSpaceManager } from '@/model/spaces';
import type { SpaceJoinRequest, SpaceMember } from '@/model/types/spaces';
import { useContactsStore } from '@/store/contacts-store';
import { ErrorLine } from '@/ui/error-line';
import { hitArea } from '@/ui/hit-area';
import { IconButton } from '@/ui/icon-button';
import { ListNotice } from '@/ui/list-notice';
import { ListSearchField, SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { type ListSearch, useListSearch } from '../use-list-search';
import { BotRightsSheet } from './space-bot-rights-sheet';
import { createSpaceCommunity } from './space-community';
import type { SpacePage } from './space-pages-store';
import { memberMatchesQuery } from './space-rules';
import type { SpaceActions } from './use-space-actions';

type Row = SpaceMember | SpaceJoinRequest;

interface SpacePeopleProps {
  page: SpacePage;
  actions: SpaceActions;
  view: 'users' | 'bots';
}

/** Lists the people or the bots of a space. */
export function SpacePeople({ page, actions, view }: SpacePeopleProps) {
  const styles = useStyles();
  const search = useListSearch<Row>();
  const { query, setQuery, isSearching } = search;
  const [target, setTarget] = useState<MemberTarget<SpaceMember> | null>(null);
  const contacts = useContactsStore((state) => state.contactsById);
  const isBots = view === 'bots';
  const members = page.members.filter(({ user }) => Boolean(user.isBot) === isBots);
  const matchingMembers = isSearching
    ? members.filter((member) => memberMatchesQuery(member, contacts[member.userId]?.displayAlias, query))
    : members;
  const list = { page, actions, matchingMembers, setTarget };
  return (
    <>
      <ListSearchField
        value={query}
        onChangeText={setQuery}
        placeholder={isBots ? 'Поиск ботов' : 'Поиск пользователей'}
        onClear={() => setQuery('')}
      />
      <ErrorLine text={actions.error} style={styles.error} />
      {isBots ? <BotList {...list} /> : <PeopleList {...list} total={members.length} search={search} />}
      <MemberDialogs
        community={createSpaceCommunity(page.space)}
        actions={actions}
        target={target}
        setTarget={setTarget}
        renderRights={(props) => <BotRightsSheet {...props} />}
      />
    </>
  );
}

type ListProps = Omit<SpacePeopleProps, 'view'> & {
  matchingMembers: SpaceMember[];
  setTarget(target: MemberTarget<SpaceMember>): void;
};

function BotList({ page: { space }, actions, matchingMembers, setTarget }: ListProps) {
  const router = useRouter();
  const { bottom } = useSafeAreaInsets();
  const createBotHandler = (action: (member: SpaceMember) => void) => (userId: string) => {
    const member = matchingMembers.find((bot) => bot.userId === userId);
    if (member) action(member);
  };
  return (
    <ScrollView {...SEARCHABLE_LIST_PROPS} contentContainerStyle={{ paddingBottom: bottom + 16 }}>
      <BotsSection
        bots={matchingMembers}
        canManage={isSpaceManager(space)}
        hint="Бота из этого пространства можно позвать в любом его чате через @ и найти в поиске. Он может писать в нём системное уведомление, а если сделать его администратором — управлять участниками и группами в пределах выданных прав."
        onAdd={() => router.push({ pathname: '/space/add-member', params: { spaceId: space.id, bots: '1' } })}
        onRemove={createBotHandler((member) => confirmRemoveMember(member, 'space', actions))}
        onManage={createBotHandler((member) => setTarget({ member, dialog: 'rights' }))}
      />
    </ScrollView>
  );
}

type PeopleListProps = ListProps & {
  total: number;
  search: ListSearch<Row>;
};

function PeopleList(props: PeopleListProps) {
  const { page, actions, matchingMembers, setTarget, total, search } = props;
  const { isSearching } = search;
  const { space, invitations } = page;
  const styles = useStyles();
  const router = useRouter();
  const { bottom } = useSafeAreaInsets();
  const canManage = isSpaceManager(space);
  const rows: Row[] = [...(isSearching ? [] : invitations), ...matchingMembers.slice(0, search.visibleCount)];
  return (
    <>
      <View style={styles.header}>
        <Text style={styles.title} accessibilityRole="header">
          {`Участники (${isSearching ? `${matchingMembers.length} из ${total}` : total})`}
        </Text>
        {canManage ? (
          <Pressable
            {...hitArea(8)}
            style={pressFade(null)}
            accessibilityRole="button"
            onPress={() => router.push({ pathname: '/space/add-member', params: { spaceId: space.id } })}
          >
            <Text style={styles.invite}>+ Пригласить</Text>
          </Pressable>
        ) : null}
      </View>
      <FlatList
        ref={search.list}
        data={rows}
        keyExtractor={(row) => ('inviteeUserId' in row ? `pending:${row.id}` : `member:${row.userId}`)}
        {...SEARCHABLE_LIST_PROPS}
        contentContainerStyle={{ paddingBottom: bottom + 16 }}
        onEndReachedThreshold={0.5}
        onEndReached={() => search.showMore(matchingMembers.length)}
        ListEmptyComponent={
          <ListNotice>{isSearching ? 'Ничего не нашли' : 'В пространстве пока нет участников'}</ListNotice>
        }
        renderItem={({ item }) =>
          'inviteeUserId' in item ? (
            <InvitationRow invitation={item} actions={actions} />
          ) : (
            <MemberRow
              member={item}
              isBusy={actions.busyId === item.userId}
              onPress={() => setTarget({ member: item, dialog: 'menu' })}
              onPressTag={canManage ? () => setTarget({ member: item, dialog: 'tag' }) : undefined}
            />
          )
        }
      />
    </>
  );
}

interface InvitationRowProps {
  invitation: SpaceJoinRequest;
  actions: SpaceActions;
}

function InvitationRow({ invitation, actions }: InvitationRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { id, inviteeDisplayName, inviteeUsername } = invitation;
  return (
    <View style={styles.invitation}>
      <View style={styles.texts}>
        <Text style={styles.name} numberOfLines={1}>
          {inviteeDisplayName?.trim() || inviteeUsername}
        </Text>
        <Text style={styles.sent}>Приглашение отправлено</Text>
      </View>
      {actions.busyId === id ? (
        <ActivityIndicator size="small" color={colors.accent} />
      ) : (
        <>
          <IconButton
            icon="refresh-cw"
            size={18}
            color={colors.textSecondary}
            hitSlop={10}
            label="Отправить приглашение ещё раз"
            onPress={() => void actions.resend(invitation)}
          />
          <IconButton
            icon="x"
            size={18}
            hitSlop={10}
            label="Отозвать приглашение"
            color={colors.danger}
            onPress={() => void actions.revoke(invitation)}
          />
        </>
      )}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  error: { paddingHorizontal: 16, paddingBottom: 8 },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: 16,
    paddingVertical: 8,
  },
  title: { color: colors.textSecondary, fontSize: 13, lineHeight: 18, fontWeight: '600' },
  invite: { color: colors.accent, fontSize: 14, lineHeight: 18, fontWeight: '600' },
  invitation: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 20,
    minHeight: 60,
    paddingHorizontal: 16,
    paddingVertical: 8,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  name: { color: colors.text, fontSize: 16, lineHeight: 21, fontWeight: '500' },
  sent: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
}));
