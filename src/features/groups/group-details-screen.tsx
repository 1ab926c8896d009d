import { useLocalSearchParams, useNavigation, useRouter } from 'expo-router';
import { type ComponentRef, useDeferredValue, useRef, useState } from 'react';
import { ActivityIndicator, ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { buildGroupInviteLinkUrl, getGroupInviteLink } from '@/api/group-invites-api';
import { AccountChangedError } from '@/core/current-account';
import { deleteGroup, getLeaveOrDeleteError, leaveGroup } from '@/features/chat-actions/leave-group';
import { useLeaveOrDelete } from '@/features/chat-actions/use-leave-or-delete';
import { BotsSection } from '@/features/communities/members/bots-section';
import { MemberDialogs, type MemberTarget } from '@/features/communities/members/member-dialogs';
import { type MemberActions, useMemberActions } from '@/features/communities/members/use-member-actions';
import { formatQrHandle, ShareQr } from '@/features/people/qr/share-qr';
import { SharedMediaScroll } from '@/features/shared-media/shared-media-scroll';
import { contextOfDetail } from '@/messaging/chat-context';
import { formatContactLabel } from '@/model/people';
import type { ConversationDetail, ConversationMember } from '@/model/types/chats';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { toast } from '@/store/toast';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { ErrorLine } from '@/ui/error-line';
import { QrGlyph } from '@/ui/glyphs';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import type { ViewRef } from '@/ui/measure-below';
import { HeaderButton, PhoneScreenHeader } from '@/ui/screen-header';
import { SectionHeading } from '@/ui/section-heading';
import { makeStyles } from '@/ui/theme/make-styles';
import { useDetailPopupLayout } from '@/ui/wide-layout';
import { BotChatRightsSheet } from './details/bot-chat-rights-sheet';
import { canManageGroup } from './details/can-manage-group';
import { createGroupCommunity } from './details/group-community';
import { GroupHeader, hasAdminRole } from './details/group-header';
import { type GroupMenu, GroupMenus } from './details/group-menus';
import { MemberList } from './details/member-list';
import { type Group, useGroup } from './details/use-group';
import { channelLink } from './forms/channel-names';
import { confirmDeleteGroup, confirmLeaveGroup } from './leave-confirmations';

/** Member lists of a channel. */
type ListKind = 'admins' | 'subscribers';
const VIEW_TITLES: Record<ListKind, string> = { admins: 'Администраторы', subscribers: 'Подписчики' };

/** Rendered immediately. */
const MEMBERS_IN_VIEW = 12;
/** Rendered right after; more follow on scroll. */
const INITIAL_MEMBERS = 40;
const MEMBERS_PER_PAGE = 100;

/** Page of a group or channel, or a channel's list of admins or subscribers. */
export function GroupDetailsScreen() {
  const styles = useStyles();
  const router = useRouter();
  const { chatId, view } = useLocalSearchParams<{ chatId: string; view?: string }>();
  const isPopup = useDetailPopupLayout();
  const group = useGroup(chatId);
  const { detail } = group;
  const list = detail?.isChannel && view && view in VIEW_TITLES ? (view as ListKind) : null;
  const title = list ? VIEW_TITLES[list] : detail?.isChannel ? 'Информация о канале' : 'Информация о группе';
  const frame = useRef<ComponentRef<typeof View>>(null);
  const [qr, setQr] = useState<Qr | null>(null);
  const showChannelQr = (channel: ConversationDetail) =>
    void getChannelQr(channel, group.title).then(setQr, (error) => {
      if (!(error instanceof AccountChangedError)) toast('Не удалось загрузить ссылку');
    });
  const buttons =
    detail && !view ? (
      <>
        {detail.channelUsername && (detail.isOpen || canManageGroup(detail)) ? (
          <HeaderButton icon={QrGlyph} label="QR-код" onPress={() => showChannelQr(detail)} />
        ) : null}
        {canManageGroup(detail) ? (
          <HeaderButton
            icon="edit-2"
            label="Изменить"
            onPress={() => router.push({ pathname: '/group/edit', params: { chatId } })}
          />
        ) : null}
      </>
    ) : null;
  return (
    <DetailPopupFrame title={title} headerRight={buttons}>
      <View ref={frame} style={styles.screen}>
        {isPopup ? null : <PhoneScreenHeader title={title} right={buttons} />}
        {detail ? (
          <GroupPage
            group={group}
            detail={detail}
            list={list}
            frame={frame}
            onShowQr={(link) => setQr({ link, label: group.title })}
          />
        ) : (
          <LoadingPlaceholder {...group.loadError} style={styles.waiting} />
        )}
        <BottomNavScrim />
        {qr ? <ShareQr {...qr} onClose={() => setQr(null)} /> : null}
      </View>
    </DetailPopupFrame>
  );
}

interface Qr {
  link: string;
  label: string;
}

/** The name of a private channel admits no one: its admins share an invitation instead. */
async function getChannelQr(channel: ConversationDetail, title: string): Promise<Qr> {
  const name = channel.channelUsername ?? '';
  if (channel.isOpen) return { link: channelLink(name), label: formatQrHandle(name) };
  const { token } = await getGroupInviteLink(channel.id);
  return { link: buildGroupInviteLinkUrl(token), label: title };
}

interface GroupPageProps {
  group: Group;
  detail: ConversationDetail;
  list: ListKind | null;
  /** Frame in which the menus are positioned. */
  frame: ViewRef;
  onShowQr(link: string): void;
}

function GroupPage({ group, detail, list, frame, onShowQr }: GroupPageProps) {
  const community = createGroupCommunity(detail, group);
  const actions = useMemberActions(community);
  const [target, setTarget] = useState<MemberTarget<ConversationMember> | null>(null);
  const contentProps = { group, detail, actions, setTarget };
  return (
    <>
      {list ? (
        <ChannelMembers {...contentProps} list={list} />
      ) : (
        <GroupContent {...contentProps} frame={frame} onShowQr={onShowQr} />
      )}
      <MemberDialogs
        community={community}
        actions={actions}
        target={target}
        setTarget={setTarget}
        renderRights={(props) => <BotChatRightsSheet {...props} isChannel={detail.isChannel === true} />}
      />
    </>
  );
}

interface ContentProps {
  group: Group;
  detail: ConversationDetail;
  actions: MemberActions;
  setTarget(target: MemberTarget<ConversationMember> | null): void;
}

function GroupContent({
  group,
  detail,
  actions,
  setTarget,
  frame,
  onShowQr,
}: ContentProps & Pick<GroupPageProps, 'frame' | 'onShowQr'>) {
  const styles = useStyles();
  const router = useRouter();
  const { bottom } = useSafeAreaInsets();
  const [menu, setMenu] = useState<GroupMenu | null>(null);
  const [memberLimit, setMemberLimit] = useState(INITIAL_MEMBERS);
  const renderedCount = useDeferredValue(memberLimit, MEMBERS_IN_VIEW);
  const navigation = useNavigation();
  const leaveOrDelete = useLeaveOrDelete<ConversationDetail>({
    leave: { showConfirmation: confirmLeaveGroup, execute: leaveGroup },
    delete: { showConfirmation: confirmDeleteGroup, execute: deleteGroup },
    getFailureText: getLeaveOrDeleteError,
    showError: actions.setError,
    // Stays where the user is if they have left this screen in the meantime.
    onLeftOrDeleted: () => navigation.isFocused() && router.dismissTo('/chats'),
  });
  const listedChat = useConversationListStore(({ conversations }) =>
    conversations.find(({ conversationId }) => conversationId === detail.id),
  );
  const muteSettings = listedChat ?? detail; // archived chats are not in the list
  const isInListOrArchive = listedChat !== undefined || (detail.archived && !detail.secret);
  const media = detail.isMember && isInListOrArchive ? contextOfDetail(detail) : null;
  const contacts = useContactsStore((state) => state.contactsById);
  const { members } = group;
  const getSenderName = (userId: string | null) => {
    const member = members?.find((other) => other.userId === userId);
    return member && formatContactLabel(member.user, contacts[member.userId]?.displayAlias);
  };
  const people = members?.filter(({ user }) => !user.isBot) ?? [];
  const memberTab = {
    id: 'members' as const,
    label: members ? `Участники ${members.length}` : 'Участники',
    content: members ? (
      <>
        <MemberList
          detail={detail}
          members={people.slice(0, renderedCount)}
          busyId={actions.busyId}
          onOpen={setTarget}
        />
        <GroupBots detail={detail} actions={actions} setTarget={setTarget} members={members} />
      </>
    ) : (
      <LoadingPlaceholder {...group.loadError} style={styles.waiting} />
    ),
  };
  return (
    <>
      <SharedMediaScroll
        context={media}
        leadingTabs={detail.isChannel ? undefined : [memberTab]}
        onLeadingTabEnd={() =>
          setMemberLimit((count) => (count < people.length ? count + MEMBERS_PER_PAGE : count))
        }
        senderName={getSenderName}
        contentStyle={{ paddingBottom: bottom + 16 }}
        header={
          <>
            <GroupHeader
              group={group}
              detail={detail}
              muted={muteSettings.muted ?? false}
              error={actions.error}
              onLeave={() => leaveOrDelete.confirmLeave(detail)}
              frame={frame}
              onOpenMenu={(kind, topOffset) => setMenu({ kind, topOffset })}
              onShowQr={onShowQr}
            />
            {media || detail.isChannel ? null : (
              <SectionHeading text={members ? `Участники (${members.length})` : 'Участники'} />
            )}
          </>
        }
      />
      {menu ? (
        <GroupMenus
          menu={menu}
          setMenu={setMenu}
          detail={detail}
          muteSettings={muteSettings}
          leaveOrDelete={leaveOrDelete}
          onChanged={group.changeDetail}
        />
      ) : null}
      {leaveOrDelete.leavingId || leaveOrDelete.deletingId ? (
        <View style={styles.busy}>
          <ActivityIndicator color="#FFFFFF" />
        </View>
      ) : null}
    </>
  );
}

type GroupBotsProps = Omit<ContentProps, 'group'> & { members: ConversationMember[] };

function GroupBots({ detail, actions, setTarget, members }: GroupBotsProps) {
  const router = useRouter();
  return (
    <BotsSection
      bots={members.filter(({ user }) => user.isBot)}
      canManage={canManageGroup(detail) && detail.isMember === true}
      hint="Бот из этой группы работает только в ней. Управлять группой он может, только если сделать его администратором, — в пределах выданных прав."
      adminLabel="Администратор группы"
      showGroupReading
      onAdd={() => router.push({ pathname: '/group/add-member', params: { chatId: detail.id, bots: '1' } })}
      onRemove={(userId) => void actions.remove(userId)}
      onManage={(userId) => {
        const member = members.find((other) => other.userId === userId);
        if (member) setTarget({ member, dialog: 'rights' });
      }}
    />
  );
}

/** The admins or subscribers of a channel, visible only to its owner and admins. */
function ChannelMembers({ group, detail, actions, setTarget, list }: ContentProps & { list: ListKind }) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const [visibleCount, setVisibleCount] = useState(INITIAL_MEMBERS);
  if (!group.members) return <LoadingPlaceholder {...group.loadError} style={styles.waiting} />;
  const people = canManageGroup(detail)
    ? group.members.filter((member) => hasAdminRole(member) === (list === 'admins'))
    : [];
  return (
    <ScrollView
      contentContainerStyle={{ paddingBottom: bottom + 16 }}
      scrollEventThrottle={100}
      onScroll={({ nativeEvent: { contentOffset, contentSize, layoutMeasurement } }) => {
        const isNearEnd = contentOffset.y + 2 * layoutMeasurement.height >= contentSize.height;
        if (isNearEnd && visibleCount < people.length) setVisibleCount(visibleCount + MEMBERS_PER_PAGE);
      }}
    >
      <ErrorLine text={actions.error} style={styles.error} />
      <MemberList
        detail={detail}
        members={people.slice(0, visibleCount)}
        busyId={actions.busyId}
        onOpen={setTarget}
      />
    </ScrollView>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  waiting: { marginTop: 40 },
  error: { padding: 16, textAlign: 'center' },
  busy: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(11,15,20,0.55)',
  },
}));
