import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { setOwnUserId } from '@/core/current-account';
import type { MessageRow } from '@/model/types/timeline';
import { emitChannelEvent } from '@/session/server-events';
import { useMessageStore } from '@/store/message-store';
import type { ChatView } from '../chat-view';
import { handlePollVote } from './poll';

const poll = { question: 'Когда?', options: [0, 1, 2, 3].map((day) => ({ text: `${day}` })), multiple: true };
const vote = (option: number) => ({ userId: 'marina', emoji: '✅', attachmentId: `poll:${option}` });
const row = { messageId: 'm', poll, reactions: [vote(0), vote(2)] } as unknown as MessageRow;
const openChat = () =>
  ({ chatId: 'chat', store: createStore(() => ({ errorLine: null })) }) as unknown as ChatView;

function recordRequests(rejected?: string) {
  const requests: string[] = [];
  const createRequest =
    (action: string) =>
    async (_chat: string, _message: string, ...rest: unknown[]) => {
      const request = `${action} ${rest.at(-1)}`;
      requests.push(request);
      if (request === rejected) throw new Error('503');
    };
  useMessageStore.setState({
    setReaction: vi.fn(createRequest('add')),
    clearReaction: vi.fn(createRequest('remove')),
  });
  setOwnUserId('marina');
  return requests;
}

test('changing a vote removes the dropped options, then adds the new ones, once even if tapped twice', async () => {
  const requests = recordRequests();
  const view = openChat();
  await Promise.all([handlePollVote(view, row, [3, 2]), handlePollVote(view, row, [1])]);
  expect(requests).toEqual(['remove poll:0', 'add poll:3']);
});

test('one failed vote does not affect the others, and its error is displayed until reconnected', async () => {
  const requests = recordRequests('add poll:1');
  const view = openChat();
  await handlePollVote(view, row, [0, 2, 1, 3]);
  expect(requests).toEqual(['add poll:1', 'add poll:3']);
  expect(view.store.getState().errorLine).toBe('Не удалось проголосовать');
  emitChannelEvent('connected', undefined);
  expect(view.store.getState().errorLine).toBeNull();
});

test('a new vote does not wait for the response to removing the old one', async () => {
  const requests = recordRequests();
  useMessageStore.setState({ clearReaction: () => new Promise<void>(() => {}) });
  void handlePollVote(openChat(), { ...row, messageId: 'slow' }, [1, 2]);
  expect(requests).toEqual(['add poll:1']);
});
