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
  const isAddingBots = bots === '1';
  const goBack = useGoBackIfFocused();
  const router = useRouter();
  const { value: loadedSpace, loadError } = usePageQuery(spaceId, () => loadSpace(spaceId!));
  const canInvite = loadedSpace && !loadedSpace.space.isLegacy && isSpaceManager(loadedSpace.space);
  const managedSpace = canInvite ? loadedSpace : null;
  useEffect(() => {
    if (loadedSpace === null) router.replace('/profile/spaces');
    else if (canInvite === false) router.replace({ pathname: '/space/details', params: { spaceId } });
  }, [loadedSpace, canInvite, spaceId, router]);
  const inviting = useAddMembers({
    target: 'space',
    add: (userId) => inviteSpaceMember(spaceId!, userId),
    getErrorText: () => 'Не удалось отправить приглашение',
    getNotAddedText: (count) => `Не приглашено: ${count} (запретили приглашения или лимит пространств)`,
    async createInviteText() {
      const { space } = managedSpace!;
      const [{ token }, name] = await Promise.all([
        getSpaceInviteLink(space.id),
        resolveSpaceDisplayName(space),
      ]);
      return `Приглашение для вступления в пространство «${name}»\n${buildSpaceInviteLinkUrl(token)}`;
    },
    onAdded: () => isAddingBots && goBack(),
  });
  return { managedSpace, loadError, isAddingBots, ...inviting };
}
