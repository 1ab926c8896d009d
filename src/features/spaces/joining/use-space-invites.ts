import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { buildSpaceInviteLinkUrl, getSpaceInviteLink } from '@/api/space-invites-api';
import { getSpaceMembers, getSpaces, inviteSpaceMember } from '@/api/spaces-api';
import { isDecoyMode } from '@/core/this-account';
import { isInviteRestrictedError, sendInviteLinkMessage } from '@/features/groups/invite-restrictions';
import type { UserSummary } from '@/model/types/people';
import type { Space } from '@/model/types/spaces';
import { resolveSpaceDisplayName, useSpacesStore } from '@/store/spaces-store';
import { useGoBack } from '@/ui/back-button';
import { isSpaceLimitReachedForInviteeError, SPACE_LIMIT_FOR_INVITEE_MESSAGE } from '../space-limits';

const NOT_SENT = 'Не удалось отправить приглашение';

/** The space into which people or bots are invited. Whoever may not invite any is led away. */
function useManagedSpace(spaceId: string | undefined) {
  const router = useRouter();
  const [managed, setManaged] = useState<{ space: Space; memberIds: ReadonlySet<string> } | null>(null);
  useEffect(() => {
    if (!spaceId) return;
    let isCurrent = true;
    const open = async () => {
      const known = useSpacesStore.getState().spaces;
      const [spaces, members] = isDecoyMode()
        ? [known, []]
        : await Promise.all([getSpaces().catch(() => known), getSpaceMembers(spaceId).catch(() => [])]);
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
  const goBack = useGoBack();
  const managed = useManagedSpace(spaceId);
  const [invitedIds, setInvitedIds] = useState<ReadonlySet<string>>(new Set());
  const [invitingId, setInvitingId] = useState<string | null>(null);
  const [isInvitingAll, setInvitingAll] = useState(false);
  const [refused, setRefused] = useState<UserSummary | null>(null);
  const [isSending, setSending] = useState(false);
  const [error, setError] = useState<string | null>(null);

  /** What kept somebody out, if anything did. */
  const invite = async ({ id }: UserSummary): Promise<unknown> => {
    try {
      if (isDecoyMode()) throw new Error('The decoy account is offline');
      await inviteSpaceMember(spaceId!, id);
    } catch (reason) {
      return reason;
    }
    setInvitedIds((ids) => new Set(ids).add(id));
  };
  const inviteOne = async (user: UserSummary) => {
    if (!spaceId || invitingId || invitedIds.has(user.id)) return;
    setError(null);
    setInvitingId(user.id);
    const reason = await invite(user);
    setInvitingId(null);
    if (isInviteRestrictedError(reason, 'space')) setRefused(user);
    else if (isSpaceLimitReachedForInviteeError(reason)) setError(SPACE_LIMIT_FOR_INVITEE_MESSAGE);
    else if (reason) setError(NOT_SENT);
    else if (wantsBots) goBack();
  };
  const inviteAll = async (users: UserSummary[]) => {
    if (!spaceId || isInvitingAll) return;
    setError(null);
    setInvitingAll(true);
    let refusals = 0;
    for (const user of users) {
      const reason = await invite(user);
      if (isInviteRestrictedError(reason, 'space') || isSpaceLimitReachedForInviteeError(reason)) {
        refusals += 1;
      } else if (reason) {
        setError(NOT_SENT);
        break;
      }
    }
    if (refusals > 0) setError(`Не приглашено: ${refusals} (запретили приглашения или лимит пространств)`);
    setInvitingAll(false);
  };
  const sendLink = async () => {
    if (!refused || !managed || isSending) return;
    setSending(true);
    setError(null);
    try {
      const { space } = managed;
      const [{ token }, name] = await Promise.all([
        getSpaceInviteLink(space.id),
        resolveSpaceDisplayName(space),
      ]);
      const text = `Приглашение для вступления в пространство «${name}»`;
      await sendInviteLinkMessage(refused.id, `${text}\n${buildSpaceInviteLinkUrl(token)}`);
      setRefused(null);
    } catch {
      setError('Не удалось отправить ссылку — попробуйте ещё раз');
    }
    setSending(false);
  };
  return {
    ...{ managed, wantsBots, invitedIds, invitingId, isInvitingAll, refused, isSending, error },
    ...{ inviteOne, inviteAll, sendLink, dropRefused: () => isSending || setRefused(null) },
  };
}
