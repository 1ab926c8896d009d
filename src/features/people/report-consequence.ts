import { removeConversationMember } from '@/api/conversations-api';
import { closeLeftChat } from '@/features/navigation/close-left-chat';
import { useAuthStore } from '@/store/auth-store';
import { useBlockedUsersStore } from '@/store/blocked-users-store';
import type { ReportRequest } from './report-store';

/**
 * After a report the reporter hears no more from whom or what he reported. Answers what to tell him; the report
 * itself has reached the server and is never called a failure.
 */
export async function applyReportConsequence({ subject, target }: ReportRequest): Promise<string> {
  const { targetUserId, conversationId } = target;
  const ownId = useAuthStore.getState().user?.id;
  try {
    if ((subject === 'user' || subject === 'bot') && targetUserId) {
      const { ids, block } = useBlockedUsersStore.getState();
      if (!ids.has(targetUserId)) await block({ id: targetUserId });
      return `Жалоба отправлена, ${subject === 'bot' ? 'бот' : 'пользователь'} заблокирован`;
    }
    if ((subject === 'group' || subject === 'channel') && conversationId && ownId) {
      await removeConversationMember(conversationId, ownId);
      closeLeftChat(conversationId);
      return `Жалоба отправлена, вы вышли из ${subject === 'group' ? 'группы' : 'канала'}`;
    }
  } catch {
    return 'Жалоба отправлена, но заблокировать/выйти не удалось';
  }
  return 'Жалоба отправлена. Спасибо!';
}
