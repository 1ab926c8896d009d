import type { ConversationContext } from '@/model/types/timeline';
import type { ServerOptions } from '../../server/create-server.ts';
import { TestClient } from './client.ts';
import { startServer } from './server.ts';

export type TwoPeople = Awaited<ReturnType<typeof startTwoPeople>>;

/** Starts a server with two users who have a direct chat, and a client for each. */
export async function startTwoPeople(options: Partial<ServerOptions> = {}) {
  const server = await startServer(options);
  const createUser = async () => {
    const { email, password } = await server.createAccount();
    const client = await TestClient.start(server.url);
    return { client, email, password: password!, id: await client.signIn(email, password!) };
  };
  const [anna, boris] = await Promise.all([createUser(), createUser()]);
  const withBoris = await anna.client.chatWith(boris.id);
  const withAnna = await boris.client.chatWith(anna.id);
  return {
    server,
    anna,
    boris,
    /** Their chat as Anna's client sees it. */
    withBoris,
    /** Their chat as Boris's client sees it. */
    withAnna,
    async close() {
      await Promise.all([anna.client.close(), boris.client.close()]);
      await server.close();
    },
  };
}

export const createNumberedTexts = (prefix: string, count: number) =>
  Array.from({ length: count }, (_, index) => `${prefix} ${index + 1}`);

/** Sends all texts at the same time. Resolves when each has been sent, or has failed or been postponed. */
export const sendAll = (client: TestClient, context: ConversationContext, texts: string[]) =>
  client.run(
    async ({ messages }, message) => {
      await Promise.all(message.texts.map((text) => messages().sendMessage(message.context, text)));
    },
    { context, texts },
  );

/** Opens the chat at its end. From then on, messages that arrive there are marked as read. */
export const openChat = (client: TestClient, context: ConversationContext) =>
  client.run(async ({ messages, screen }, chat) => {
    screen.marksAsRead = true;
    messages().setActiveConversation(chat.conversationId, chat);
    await messages().openConversation(chat, { atEnd: true });
  }, context);

/** Opens the chat at its default position, without marking messages as read. */
export const openWithoutReading = (client: TestClient, context: ConversationContext) =>
  client.run(async ({ messages, screen }, chat) => {
    screen.marksAsRead = false;
    messages().setActiveConversation(chat.conversationId, chat);
    await messages().openConversation(chat);
  }, context);

/**
 * Returns the text of the first unread message, at which the chat has opened. Null if it opened at its end.
 */
export const readFirstUnreadText = (client: TestClient, { conversationId }: ConversationContext) =>
  client.run(({ messages, waitUntil }, id) => {
    const timeline = () => messages().byConversation[id]!;
    const { unreadAnchorSequence: anchor } = timeline();
    if (anchor === null) return null;
    return waitUntil(() => timeline().rows.find((row) => row.sequence === anchor)?.renderText);
  }, conversationId);

/** Disables all timers of a second or more, so that a test fails if what it expects waits for one. */
export const disableLongTimers = (client: TestClient) =>
  client.run(() => {
    const { setTimeout } = globalThis;
    const longestDelayMs = 2 ** 31 - 1;
    const startTimer = (callback: (...args: unknown[]) => void, ms = 0, ...args: unknown[]) =>
      setTimeout(callback, ms < 1000 ? ms : longestDelayMs, ...args);
    globalThis.setTimeout = startTimer as typeof setTimeout;
  });

/**
 * Returns what a client shows of a chat, oldest first: deleted messages as "×", unsent ones with their state.
 */
export const readShownTexts = (client: TestClient, { conversationId }: ConversationContext) =>
  client.run(
    ({ messages }, id) =>
      (messages().byConversation[id]?.rows ?? [])
        .map((row) => {
          if (row.isDeleted) return '×';
          return row.sendStatus === 'delivered'
            ? `${row.renderText}`
            : `${row.sendStatus}: ${row.renderText}`;
        })
        .reverse(),
    conversationId,
  );
