import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { buildSpaceInviteLinkUrl, getSpaceInviteLink } from '@/api/space-invites-api';
import { getSpaceMembers, getSpaces, inviteSpaceMember } from '@/api/spaces-api';
import {
  isSpaceLimitReachedForInviteeError,
  SPACE_LIMIT_FOR_INVITEE_MESSAGE,
} from '@/features/communities/joining/space-limits';
import { useAdding } from '@/features/communities/joining/use-adding';
import type { Space } from '@/model/types/spaces';
import { resolveSpaceDisplayName, useSpacesStore } from '@/store/spaces-store';
import { useGoBackFromHere } from '@/ui/back-button';

/** The space into which people or bots are invited. Whoever may not invite any is led away. */
function useManagedSpace(spaceId: string | undefined) {
  const router = useRouter();
  const [managed, setManaged] = useState<{ space: Space; memberIds: ReadonlySet<string> } | null>(null);
  useEffect(() => {
    if (!spaceId) return;
    let isCurrent = true;
    const open = async () => {
      const known = useSpacesStore.getState().spaces;
      const [spaces, members] = await Promise.all([
        getSpaces().catch(() => known),
        getSpaceMembers(spaceId).catch(() => []),
      ]);
      if (!isCurrent) return;
      const space = spaces.find(({ id }) => id === spaceId);
      if (!space) return router.replace('/profile/spaces');
      if (space.isLegacy || (space.myRole !== 'OWNER' && space.myRole !== 'ADMIN')) {
        return router.replace({ pathname: '/space/details', params: { spaceId } });
      }
      setManaged({ space, memberIds: new Set(members.map(({ userId }) => userId)) });
    };
    void open();
    return () => {
      isCurrent = false;
    };
  }, [spaceId, router]);
  return managed;
}

export function useSpaceInvites() {
  const { spaceId, bots } = useLocalSearchParams<{ spaceId?: string; bots?: string }>();
  const wantsBots = bots === '1';
  const goBack = useGoBackFromHere();
  const managed = useManagedSpace(spaceId);
  const inviting = useAdding({
    into: 'space',
    add: (userId) => inviteSpaceMember(spaceId!, userId),
    explain: (reason) =>
      isSpaceLimitReachedForInviteeError(reason)
        ? SPACE_LIMIT_FOR_INVITEE_MESSAGE
        : 'Не удалось отправить приглашение',
    keepsOut: isSpaceLimitReachedForInviteeError,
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
  return { managed, wantsBots, ...inviting };
}
