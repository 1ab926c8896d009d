import { parseAll } from '@/model/parsers/parser';
import { parsePerson } from '@/model/parsers/people';
import type { UserSummary } from '@/model/types/people';
import { AUTH, AUTH_IDEMPOTENT, apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { ensureDeleted } from '@/session/ensure-deleted';

export const REPORT_REASONS = [
  { reason: 'DISLIKE', label: 'Не нравится' },
  { reason: 'CHILD_ABUSE', label: 'Жестокое обращение с детьми' },
  { reason: 'VIOLENCE', label: 'Насилие' },
  { reason: 'ILLEGAL_GOODS', label: 'Незаконные товары и услуги' },
  { reason: 'ADULT', label: 'Порнографические материалы' },
  { reason: 'PERSONAL_DATA', label: 'Персональные данные' },
  { reason: 'SCAM', label: 'Мошенничество' },
  { reason: 'COPYRIGHT', label: 'Нарушение авторских прав' },
  { reason: 'SPAM', label: 'Спам' },
  { reason: 'OTHER', label: 'Другое' },
] as const;

export type ReportReason = (typeof REPORT_REASONS)[number]['reason'];

/** A person or bot, a group or channel, or one message of a chat. */
export interface ReportTarget {
  targetUserId?: string;
  conversationId?: string;
  messageId?: string;
  messageExcerpt?: string;
}

export async function getBlockedUsers(): Promise<UserSummary[]> {
  const { users } = await apiClient.get<{ users: unknown }>('/blocks', AUTH);
  return parseAll(users, parsePerson);
}

export async function blockUser(userId: string): Promise<void> {
  await apiClient.post(apiPath`/blocks/${userId}`, undefined, AUTH_IDEMPOTENT);
}

export async function unblockUser(userId: string): Promise<void> {
  await ensureDeleted(apiPath`/blocks/${userId}`, AUTH);
}

export async function sendReport(
  target: ReportTarget,
  reason: ReportReason,
  comment?: string,
): Promise<void> {
  const { targetUserId, conversationId, messageId, messageExcerpt } = target;
  await apiClient.post(
    '/reports',
    {
      targetUserId,
      conversationId,
      messageId,
      messageExcerpt,
      reason,
      comment: comment?.trim() || undefined,
    },
    AUTH,
  );
}
