import { useRouter } from 'expo-router';
import { useState } from 'react';
import { acceptSpaceInviteLink, getSpaceInviteLinkByToken } from '@/api/space-invites-api';
import {
  InviteCard,
  InviteChoice,
  InvitePage,
  InviteResult,
} from '@/features/communities/joining/invite-page';
import { getJoinErrorMessage } from '@/features/communities/joining/join-error-message';
import { useRequest } from '@/ui/use-request';
import { getInvitedSpaceName, loadJoinedSpace } from './joining/invited-space';

/** Target page of an invite link to a space. */
export const SpaceInviteScreen = () => (
  <InvitePage kind="space" load={loadInvite}>
    {(token, { name, spaceAvatarRef, alreadyMember }) => (
      <InviteCard name={name} avatarUri={spaceAvatarRef} heading="Приглашение в пространство">
        <JoinButtons token={token} alreadyMember={alreadyMember} />
      </InviteCard>
    )}
  </InvitePage>
);

async function loadInvite(token: string) {
  const preview = await getSpaceInviteLinkByToken(token);
  return { ...preview, name: await getInvitedSpaceName(preview) };
}

function JoinButtons({ token, alreadyMember }: { token: string; alreadyMember: boolean }) {
  const router = useRouter();
  const [hasJoined, setJoined] = useState(false);
  const { isBusy, error, run } = useRequest();
  const openSpaces = () => router.replace('/profile/spaces');

  const join = () =>
    run(
      async () => {
        await acceptSpaceInviteLink(token);
        setJoined(true);
        loadJoinedSpace();
      },
      (reason) => getJoinErrorMessage(reason, 'Не удалось вступить в пространство'),
    );

  if (hasJoined || alreadyMember) {
    const text = hasJoined ? 'Вы вступили в пространство' : 'Вы уже состоите в этом пространстве';
    return <InviteResult text={text} label="Перейти к пространствам" onPress={openSpaces} />;
  }
  return (
    <InviteChoice
      error={error}
      acceptLabel="Вступить"
      isBusy={isBusy}
      onAccept={join}
      onDecline={openSpaces}
    />
  );
}
