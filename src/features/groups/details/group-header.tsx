import { useRouter } from 'expo-router';
import { type ComponentRef, useRef } from 'react';
import { View } from 'react-native';
import { getConversationAvatarFull } from '@/api/conversations-api';
import { buildGroupInviteLinkUrl, getGroupInviteLink, resetGroupInviteLink } from '@/api/group-invites-api';
import { InviteLinkBlock, type InviteLinks } from '@/features/communities/joining/invite-link-block';
import { useMemberCountLine } from '@/features/communities/members/use-member-count-line';
import { openChatScreen } from '@/features/navigation/open-chat';
import { ActionButton } from '@/features/people/profile-action-row';
import { ProfileHero } from '@/features/people/profile-hero';
import { formatSubscriberCount } from '@/model/count-texts';
import { getAvatarColor } from '@/model/people';
import type { ConversationDetail, ConversationMember } from '@/model/types/chats';
import { Card } from '@/ui/cards';
import { ErrorLine } from '@/ui/error-line';
import { measureBelow, type ViewRef } from '@/ui/measure-below';
import { SettingsRow, type SettingsRowProps } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { canManageGroup } from './can-manage-group';
import type { Group } from './use-group';

const LINKS: InviteLinks = {
  get: getGroupInviteLink,
  reset: resetGroupInviteLink,
  buildUrl: buildGroupInviteLinkUrl,
};

interface GroupHeaderProps {
  group: Group;
  detail: ConversationDetail;
  muted: boolean;
  error: string | null;
  onLeave(): void;
  /** Frame in which the menus are positioned. */
  frame: ViewRef;
  onOpenMenu(menu: 'more' | 'notifications', topOffset?: number): void;
  onShowQr(link: string): void;
}

/** Header above the members of a group, or above the shared media of a channel. */
export function GroupHeader(props: GroupHeaderProps) {
  const { group, detail, muted, error, frame, onLeave, onOpenMenu, onShowQr } = props;
  const styles = useStyles();
  const { id, isChannel, isMember } = detail;
  const subtitle = useCountLine(detail, group.members);
  const moreButton = useRef<ComponentRef<typeof View>>(null);
  const openMore = () => measureBelow(moreButton, frame, (topOffset) => onOpenMenu('more', topOffset));
  return (
    <View style={styles.head}>
      <ProfileHero
        name={group.title}
        color={getAvatarColor(id)}
        avatarUri={detail.avatarRef}
        subtitle={subtitle}
        description={group.description}
        bleedHorizontal={16}
        bleedTop={20}
        loadFullAvatar={(avatar) => getConversationAvatarFull(id, avatar)}
      />
      {isMember ? (
        <View style={styles.actions}>
          <ActionButton
            icon={isChannel ? 'radio' : 'message-circle'}
            label={isChannel ? 'В канал' : 'Чат'}
            onPress={() => void openChatScreen(id)}
          />
          <ActionButton
            icon={muted ? 'bell-off' : 'bell'}
            label="Звук"
            onPress={() => onOpenMenu('notifications')}
          />
          {isChannel ? (
            <ActionButton
              icon="search"
              label="Найти"
              onPress={() => void openChatScreen(id, { search: true })}
            />
          ) : (
            <ActionButton icon="log-out" label="Выход" destructive onPress={onLeave} />
          )}
          <View ref={moreButton} collapsable={false}>
            <ActionButton icon="more-horizontal" label="Ещё" onPress={openMore} />
          </View>
        </View>
      ) : null}
      <ErrorLine text={error} style={styles.error} />
      {isMember && canManageGroup(detail) ? (
        isChannel ? (
          <ChannelCard detail={detail} members={group.members ?? []} />
        ) : (
          <GroupCard detail={detail} onShowQr={onShowQr} />
        )
      ) : null}
    </View>
  );
}

function useCountLine({ isChannel, memberCount }: ConversationDetail, members: ConversationMember[] | null) {
  const memberCountLine = useMemberCountLine(isChannel ? null : members, memberCount);
  // Subscribers of a channel receive only its admins as `members`, so `memberCount` takes precedence.
  return isChannel ? formatSubscriberCount(memberCount ?? members?.length ?? 0) : memberCountLine;
}

type Open = (pathname: string) => void;

/** Returns the row for join requests if admins approve new members or requests are still pending. */
const createJoinRequestsRow = (
  { joinRequestsEnabled, pendingJoinRequestCount = 0 }: ConversationDetail,
  open: Open,
): SettingsRowProps | false =>
  (joinRequestsEnabled || pendingJoinRequestCount > 0) && {
    icon: 'user-check',
    title: 'Заявки на вступление',
    count: pendingJoinRequestCount,
    onPress: () => open('/channel/join-requests'),
  };

function GroupCard({ detail, onShowQr }: Pick<GroupHeaderProps, 'detail' | 'onShowQr'>) {
  const router = useRouter();
  const { id: chatId } = detail;
  const joinRequestsRow = createJoinRequestsRow(detail, (pathname) =>
    router.push({ pathname, params: { chatId } }),
  );
  return (
    <Card divided>
      {joinRequestsRow ? <SettingsRow {...joinRequestsRow} chevron /> : null}
      <InviteLinkBlock key={chatId} links={LINKS} id={chatId} onShowQr={onShowQr} />
    </Card>
  );
}

function ChannelCard({ detail, members }: { detail: ConversationDetail; members: ConversationMember[] }) {
  const router = useRouter();
  const { id: chatId } = detail;
  const open = (pathname: string, extraParams: object = {}) =>
    router.push({ pathname, params: { chatId, ...extraParams } });
  const adminCount = members.filter(hasAdminRole).length;
  const rows: (SettingsRowProps | false)[] = [
    { icon: 'link', title: 'Пригласить по ссылке', onPress: () => open('/channel/access') },
    { icon: 'settings', title: 'Настройки канала', onPress: () => open('/channel/access') },
    createJoinRequestsRow(detail, open),
    {
      icon: 'star',
      title: 'Администраторы',
      count: adminCount,
      onPress: () => open('/group/details', { view: 'admins' }),
    },
    {
      icon: 'users',
      title: 'Подписчики',
      count: members.length - adminCount,
      onPress: () => open('/group/details', { view: 'subscribers' }),
    },
    { icon: 'cpu', title: 'Добавить бота', onPress: () => open('/group/add-member', { bots: '1' }) },
  ];
  return (
    <Card divided>
      {rows
        .filter((row) => row !== false)
        .map((row) => (
          <SettingsRow key={row.title} {...row} chevron />
        ))}
    </Card>
  );
}

export const hasAdminRole = ({ role }: ConversationMember) => role !== 'MEMBER';

const useStyles = makeStyles(() => ({
  head: { gap: 14, paddingHorizontal: 16, paddingTop: 20, paddingBottom: 14 },
  actions: { flexDirection: 'row', justifyContent: 'center', gap: 14 },
  error: { textAlign: 'center' },
}));
