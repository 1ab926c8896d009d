import { apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';

/** A blocked bot gets nothing from its platform either. */
export async function setBotBlocked(botUserId: string, blocked: boolean): Promise<void> {
  await apiClient.post(apiPath`/bot-platform/bots/by-user/${botUserId}/block`, { blocked }, { auth: true });
}
