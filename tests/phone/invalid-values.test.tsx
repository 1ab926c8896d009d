import { afterAll, beforeAll, expect, jest, test } from '@jest/globals';
import { waitFor } from '@testing-library/react-native/pure';
import { router } from 'expo-router';
import type { MessageRow } from '@/model/types/timeline';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useMessageStore } from '@/store/message-store';
import { screen, signIn, startApp, stopApp } from './app';

/**
 * Invalid values by field name, for every response of the server except where the field belongs to the
 * signed-in user.
 */
const INVALID_VALUES: Record<string, unknown> = {
  displayName: 7,
  lastReadSeq: 'abc',
  systemNoticePayload: { type: 'SPACE_ANNOUNCEMENT', message: {}, authorDisplayName: {} },
  pinnedMessages: [{ messageId: 'm', previewText: {} }],
  memberCount: 'many',
  mutedUntil: {},
  reactions: [{ userId: 'u', emoji: {} }],
};

beforeAll(async () => {
  await startApp();
  const originalFetch = globalThis.fetch;
  globalThis.fetch = async (url, init) => {
    const response = await originalFetch(url, init);
    if (!response.ok || response.status === 204 || String(url).includes('/auth/')) return response;
    const body = JSON.stringify(await response.json(), (name, value) => INVALID_VALUES[name] ?? value);
    return new Response(body, { status: response.status });
  };
  await signIn('marina_v@example.com', 'demo-pass-1');
  await screen.findByText('igor_sokolov'); // his display name was not a string
});
afterAll(stopApp);

/** Returns the ID of a chat once some of its messages are displayed. */
async function openChat(type: string): Promise<string> {
  const chats = useConversationListStore.getState().conversations;
  const { conversationId } = chats.find((chat) => chat.type === type && !chat.participantIsBot)!;
  router.push(`/chats/${conversationId}`);
  await waitFor(() => {
    const rows = useMessageStore.getState().byConversation[conversationId]?.rows ?? [];
    expect(rows.some(({ renderText }) => renderText && screen.queryByText(renderText))).toBe(true);
  });
  return conversationId;
}

test.each(['direct', 'group'])(
  'a %s chat shows its messages even if the server sends invalid values',
  async (type) => {
    await openChat(type);
    expect(screen.queryByText(/^Не удалось показать/)).toBeNull();
    router.back();
    await waitFor(() => expect(screen.queryByLabelText('Сообщение')).toBeNull());
  },
);

test('a message that cannot be rendered shows an error in its place, until it can be', async () => {
  jest.spyOn(console, 'error').mockImplementation(() => {}); // React logs each attempt
  const conversationId = await openChat('direct');
  const setQuoteInAllRows = (feedQuote: unknown) =>
    useMessageStore.setState(({ byConversation }) => {
      const timeline = byConversation[conversationId]!;
      const rows = timeline.rows.map((row) => ({ ...row, feedQuote }) as MessageRow);
      return { byConversation: { ...byConversation, [conversationId]: { ...timeline, rows } } };
    });
  // The chat may be reloaded at any time, which restores the real rows.
  const expectQuoteText = (snippet: unknown, text: string) =>
    waitFor(
      () => {
        setQuoteInAllRows({ snippet });
        screen.getAllByText(text);
      },
      { interval: 200 },
    );
  await expectQuoteText({}, 'Не удалось показать сообщение');
  screen.getByLabelText('Сообщение');
  await expectQuoteText('Теперь текст', 'Теперь текст');
  expect(screen.queryByText('Не удалось показать сообщение')).toBeNull();
});
