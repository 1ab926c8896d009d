import { useRouter } from 'expo-router';
import { useState } from 'react';
import { acceptGroupInviteLink, getGroupInviteLinkByToken } from '@/api/group-invites-api';
import { decryptGroupTitle } from '@/crypto/metadata';
import {
  InviteCard,
  InviteChoice,
  InvitePage,
  InviteResult,
} from '@/features/communities/joining/invite-page';
import { getJoinErrorMessage } from '@/features/communities/joining/join-error-message';
import { formatSubscriberCount } from '@/model/count-texts';
import type { GroupInvitePreview, JoinStatus } from '@/model/types/groups';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useSpacesStore } from '@/store/spaces-store';
import { useRequest } from '@/ui/use-request';
import { formatInviteMemberCount, JOIN_FAILED_TEXTS } from './joining/join-texts';

type Invite = GroupInvitePreview & { name: string };

/** Target page of an invite link to a group or channel. */
export const GroupInviteScreen = () => (
  <InvitePage kind="group" load={loadInvite}>
    {(token, invite) => (
      <InviteCard
        name={invite.name}
        avatarUri={invite.groupAvatarRef}
        heading={invite.isChannel ? 'Приглашение в канал' : 'Приглашение в группу'}
        countLabel={
          invite.isChannel
            ? formatSubscriberCount(invite.memberCount)
            : formatInviteMemberCount(invite.memberCount)
        }
      >
        <JoinButtons token={token} invite={invite} />
      </InviteCard>
    )}
  </InvitePage>
);

async function loadInvite(token: string): Promise<Invite> {
  const preview = await getGroupInviteLinkByToken(token);
  const { conversationId, groupTitle, groupTitleCiphertext } = preview;
  const decryptedTitle = groupTitleCiphertext
    ? await decryptGroupTitle(conversationId, groupTitleCiphertext).catch(() => null)
    : null;
  return { ...preview, name: decryptedTitle?.trim() || groupTitle?.trim() || 'Группа' };
}

const GROUP_MEMBER_TEXTS = {
  joined: 'Вы вступили в группу',
  alreadyMember: 'Вы уже состоите в этой группе',
  open: 'Перейти в группу',
};
const CHANNEL_MEMBER_TEXTS = {
  joined: 'Вы подписались на канал',
  alreadyMember: 'Вы уже подписаны на этот канал',
  open: 'Перейти в канал',
};

/** Opens the chat for members, shows a pending request, or offers to join. */
function JoinButtons({ token, invite }: { token: string; invite: Invite }) {
  const router = useRouter();
  const { conversationId, isChannel } = invite;
  const [joinStatus, setJoinStatus] = useState<JoinStatus | null>(null);
  const { isBusy, error, run } = useRequest();
  const openChats = () => router.dismissTo('/chats');

  const join = () =>
    run(
      async () => {
        setJoinStatus(await acceptGroupInviteLink(token));
        void useSpacesStore.getState().refresh();
        void useConversationListStore.getState().syncFromServer();
      },
      (reason) =>
        getJoinErrorMessage(reason, isChannel ? JOIN_FAILED_TEXTS.channel : JOIN_FAILED_TEXTS.group),
    );

  if (invite.alreadyMember || joinStatus === 'joined') {
    const texts = isChannel ? CHANNEL_MEMBER_TEXTS : GROUP_MEMBER_TEXTS;
    return (
      <InviteResult
        text={joinStatus === 'joined' ? texts.joined : texts.alreadyMember}
        label={texts.open}
        onPress={() => router.replace({ pathname: '/chats/[chatId]', params: { chatId: conversationId } })}
      />
    );
  }
  if (invite.joinRequestPending || joinStatus === 'pending') {
    const text = 'Заявка отправлена. Вы попадёте внутрь, когда администратор её одобрит.';
    return <InviteResult text={text} label="Готово" onPress={openChats} />;
  }
  return (
    <InviteChoice
      error={error}
      acceptLabel={invite.joinRequestsEnabled ? 'Подать заявку' : isChannel ? 'Подписаться' : 'Вступить'}
      isBusy={isBusy}
      onAccept={join}
      onDecline={openChats}
    />
  );
}
