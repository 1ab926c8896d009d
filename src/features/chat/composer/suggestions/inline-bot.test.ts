// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../../../tests/helpers/page';
import { ComposerDocument } from '../composer-document';
import { useInlineBot } from './inline-bot';

const responses = vi.hoisted(() => ({}) as Record<string, PromiseWithResolvers<unknown>>);
vi.mock('@/api/users-api', () => ({
  getPublicProfileByUsername: async () => ({ id: 'bot', isBot: true, username: 'gif_bot' }),
}));
vi.mock('@/api/bot-platform-api', () => ({
  getBotInfo: async () => ({ inline: { placeholder: null } }),
  queryInlineBot: ({ query }: { query: string }) => {
    responses[query] = Promise.withResolvers();
    return responses[query].promise;
  },
}));
vi.mock('../../chat-view', () => ({
  useChatState: (select: (state: object) => unknown) =>
    select({ detail: { type: 'direct' }, editTarget: null }),
}));

const { show } = openPage();
const message = new ComposerDocument('');

function Results() {
  return useInlineBot(message)
    .results.map(({ text }) => text)
    .join();
}

test('a late response to an older query does not replace newer results', async () => {
  await act(async () => show(createElement(Results)));
  const type = async (query: string) => {
    await act(async () => message.changeText(`@gif_bot ${query}`));
    await vi.waitFor(() => expect(responses).toHaveProperty(query));
  };
  await type('ко');
  await type('кот');
  await act(async () => responses.кот!.resolve({ queryId: '2', results: [{ text: 'кот' }] }));
  expect(document.body.textContent).toBe('кот');
  await act(async () => responses.ко!.resolve({ queryId: '1', results: [{ text: 'кофе' }] }));
  expect(document.body.textContent).toBe('кот');
});
