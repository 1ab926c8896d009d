import { AccountChangedError } from '@/core/current-account';
import type { ReportRequest } from '@/features/people/report-store';
import { useBlockedUsersStore } from '@/store/blocked-users-store';
import { leaveGroup } from './leave-group';

/**
 * Blocks the reported user or leaves the reported chat. Returns the message to show; the report itself has
 * already been sent, so the message never calls it a failure. Rejects only if the account has changed.
 */
export async function applyReportConsequence({ subject, target }: ReportRequest): Promise<string> {
  const { targetUserId, conversationId } = target;
  try {
    if ((subject === 'user' || subject === 'bot') && targetUserId) {
      const { ids, block } = useBlockedUsersStore.getState();
      if (!ids.has(targetUserId)) await block({ id: targetUserId });
      return `Жалоба отправлена, ${subject === 'bot' ? 'бот' : 'пользователь'} заблокирован`;
    }
    if ((subject === 'group' || subject === 'channel') && conversationId) {
      await leaveGroup({ id: conversationId }); // removing it from the device closes its screens
      return `Жалоба отправлена, вы вышли из ${subject === 'group' ? 'группы' : 'канала'}`;
    }
  } catch (error) {
    if (error instanceof AccountChangedError) throw error;
    return 'Жалоба отправлена, но заблокировать/выйти не удалось';
  }
  return 'Жалоба отправлена. Спасибо!';
}
