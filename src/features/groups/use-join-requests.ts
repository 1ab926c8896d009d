import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect, useState } from 'react';
import {
  approveAllJoinRequests,
  approveJoinRequest,
  declineJoinRequest,
  listJoinRequests,
} from '@/api/conversations-api';
import type { JoinRequest } from '@/model/types/chats';
import { whenChanged } from '@/session/server-events';
import { createFreshAnswers } from '@/tools/fresh-answers';
import { useRequest } from '@/ui/use-request';

/** In place of the id of one who waits. */
export const EVERYBODY = 'everybody';

export function useJoinRequests(chatId: string) {
  const [requests, setRequests] = useState<JoinRequest[] | null>(null);
  const [lists] = useState(createFreshAnswers);
  const { busyWith: answering, error, setError, run } = useRequest();

  const load = useCallback(() => {
    const show = (found: JoinRequest[]) => {
      setRequests(found);
      setError(null);
    };
    lists.ask(() => listJoinRequests(chatId), show).catch(() => setError('Не удалось загрузить заявки'));
  }, [chatId, lists, setError]);
  useFocusEffect(load);
  useEffect(
    () => whenChanged('conversation.join_request', load, ({ conversationId }) => conversationId === chatId),
    [chatId, load],
  );

  const answerOne = (userId: string, send: typeof approveJoinRequest) =>
    void run(
      async () => {
        await send(chatId, userId);
        lists.outdate();
        setRequests((known) => known?.filter((request) => request.userId !== userId) ?? null);
      },
      'Не удалось обработать заявку',
      userId,
    );
  return {
    ...{ requests, answering, error },
    approve: (userId: string) => answerOne(userId, approveJoinRequest),
    decline: (userId: string) => answerOne(userId, declineJoinRequest),
    approveAll: () =>
      void run(
        async () => {
          await approveAllJoinRequests(chatId);
          lists.outdate();
          setRequests([]);
        },
        'Не удалось одобрить заявки',
        EVERYBODY,
      ),
  };
}
