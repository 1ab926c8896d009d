import { formatMemberCount } from '@/model/count-texts';
import type { UserSummary } from '@/model/types/people';
import { usePresenceStore } from '@/store/presence-store';

/** How many there are, and how many of them are online. */
export function useMemberCountLine(
  members: readonly { userId: string; user: UserSummary }[] | null,
  memberCount: number | null = 0,
): string {
  const online = usePresenceStore(
    ({ statusByUserId }) =>
      (members ?? []).filter(({ userId, user }) => (statusByUserId[userId] ?? user).isOnline).length,
  );
  const count = formatMemberCount(members?.length ?? memberCount ?? 0);
  return online > 0 ? `${count}, ${online} в сети` : count;
}
