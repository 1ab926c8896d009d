import { formatMemberCount } from '@/model/count-texts';
import type { UserSummary } from '@/model/types/people';
import { useOnlineCount } from '@/store/presence-store';

/** Returns the member count and the number of members online. */
export function useMemberCountLine(
  members: readonly { user: UserSummary }[] | null,
  memberCount: number | null = 0,
): string {
  const online = useOnlineCount((members ?? []).map(({ user }) => user));
  const count = formatMemberCount(members?.length ?? memberCount ?? 0);
  return online > 0 ? `${count}, ${online} в сети` : count;
}
