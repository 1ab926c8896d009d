import { useEffect } from 'react';
import {
  approveAllJoinRequests,
  approveJoinRequest,
  declineJoinRequest,
  listJoinRequests,
} from '@/api/conversations-api';
import { onEventOrReconnect } from '@/session/server-events';
import { usePageQuery } from '@/ui/use-page-query';
import { useRequest } from '@/ui/use-request';

/** Used instead of a user id for all requests at once. */
export const ALL_REQUESTS = 'everybody';

export function useJoinRequests(chatId: string) {
  const {
    value: requests,
    loadError,
    reload,
    change,
  } = usePageQuery(chatId, () => listJoinRequests(chatId), 'Не удалось загрузить заявки');
  const { busyWith: busyRequest, error, run } = useRequest();
  useEffect(
    () =>
      onEventOrReconnect(
        'conversation.join_request',
        () => void reload(),
        ({ conversationId }) => conversationId === chatId,
      ),
    [chatId, reload],
  );

  const decide = (userId: string, send: typeof approveJoinRequest) =>
    void run(
      async () => {
        await send(chatId, userId);
        change((current) => current.filter((request) => request.userId !== userId));
      },
      'Не удалось обработать заявку',
      userId,
    );
  return {
    requests,
    loadError,
    busyRequest,
    error,
    approve: (userId: string) => decide(userId, approveJoinRequest),
    decline: (userId: string) => decide(userId, declineJoinRequest),
    approveAll: () =>
      void run(
        async () => {
          await approveAllJoinRequests(chatId);
          change(() => []);
        },
        'Не удалось одобрить заявки',
        ALL_REQUESTS,
      ),
  };
}
