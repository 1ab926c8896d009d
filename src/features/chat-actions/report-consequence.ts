import type { ReportRequest } from '@/features/people/report-store';
import { useBlockedUsersStore } from '@/store/blocked-users-store';
import { leaveGroup } from './exits';

/**
 * After a report the reporter hears no more from whom or what he reported. Answers what to tell him; the report
 * itself has reached the server and is never called a failure.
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
      await leaveGroup({ id: conversationId }); // its screens close as it leaves the device
      return `Жалоба отправлена, вы вышли из ${subject === 'group' ? 'группы' : 'канала'}`;
    }
  } catch {
    return 'Жалоба отправлена, но заблокировать/выйти не удалось';
  }
  return 'Жалоба отправлена. Спасибо!';
}
