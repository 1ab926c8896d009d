import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect } from 'react';
import { buildSpaceInviteLinkUrl, getSpaceInviteLink } from '@/api/space-invites-api';
import { getSpaceMembers, getSpaces, inviteSpaceMember } from '@/api/spaces-api';
import { useAddMembers } from '@/features/communities/joining/use-add-members';
import { isSpaceManager } from '@/model/spaces';
import { fallbackIfRefused } from '@/session/api-client';
import { resolveSpaceDisplayName } from '@/store/spaces-store';
import { useGoBackIfFocused } from '@/ui/back-button';
import { usePageQuery } from '@/ui/use-page-query';

/** Loads the space to which people or bots are invited. Returns null if the user is not a member. */
async function loadSpace(spaceId: string) {
  const [spaces, members] = await Promise.all([getSpaces(), fallbackIfRefused(getSpaceMembers(spaceId), [])]);
  const space = spaces.find(({ id }) => id === spaceId);
  return space ? { space, memberIds: new Set(members.map(({ userId }) => userId)) } : null;
}

export function useSpaceInvites() {
  const { spaceId, bots } = useLocalSearchParams<{ spaceId?: string; bots?: string }>();
  const wantsBots = bots === '1';
  const goBack = useGoBackIfFocused();
  const router = useRouter();
  const { value: found, loadError } = usePageQuery(spaceId, () => loadSpace(spaceId!));
  const mayInvite = found && !found.space.isLegacy && isSpaceManager(found.space);
  const managed = mayInvite ? found : null;
  useEffect(() => {
    if (found === null) router.replace('/profile/spaces');
    else if (mayInvite === false) router.replace({ pathname: '/space/details', params: { spaceId } });
  }, [found, mayInvite, spaceId, router]);
  const inviting = useAddMembers({
    into: 'space',
    add: (userId) => inviteSpaceMember(spaceId!, userId),
    explain: () => 'Не удалось отправить приглашение',
    countText: (count) => `Не приглашено: ${count} (запретили приглашения или лимит пространств)`,
    async writeInvitation() {
      const { space } = managed!;
      const [{ token }, name] = await Promise.all([
        getSpaceInviteLink(space.id),
        resolveSpaceDisplayName(space),
      ]);
      return `Приглашение для вступления в пространство «${name}»\n${buildSpaceInviteLinkUrl(token)}`;
    },
    onAdded: () => wantsBots && goBack(),
  });
  return { managed, missing: loadError, wantsBots, ...inviting };
}
