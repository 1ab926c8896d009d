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
  const { busyWith: answering, error, run } = useRequest();
  useEffect(
    () =>
      onEventOrReconnect(
        'conversation.join_request',
        () => void reload(),
        ({ conversationId }) => conversationId === chatId,
      ),
    [chatId, reload],
  );

  const answerOne = (userId: string, send: typeof approveJoinRequest) =>
    void run(
      async () => {
        await send(chatId, userId);
        change((known) => known.filter((request) => request.userId !== userId));
      },
      'Не удалось обработать заявку',
      userId,
    );
  return {
    ...{ requests, missing: loadError, answering, error },
    approve: (userId: string) => answerOne(userId, approveJoinRequest),
    decline: (userId: string) => answerOne(userId, declineJoinRequest),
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
