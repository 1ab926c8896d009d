import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { ConversationContext } from '@/messaging/types';
import { TestClient } from '../helpers/client.ts';
import { startServer, type TestServer } from '../helpers/server.ts';

let server: TestServer;
let anna: TestClient;
let boris: TestClient;
let annaId: string;
let borisId: string;
let withBoris: ConversationContext;
let withAnna: ConversationContext;

const numbered = (prefix: string, count: number) =>
  Array.from({ length: count }, (_, index) => `${prefix} ${index + 1}`);

/** The texts a client shows in a chat, oldest first. */
const shownTexts = (client: TestClient, { conversationId }: ConversationContext) =>
  client.run(
    ({ messages }, id) =>
      (messages().byConversation[id]?.rows ?? [])
        .map((row) =>
          row.sendStatus === 'delivered' ? row.renderText : `(${row.sendStatus}) ${row.renderText}`,
        )
        .reverse(),
    conversationId,
  );

const open = (client: TestClient, context: ConversationContext) =>
  client.run(async ({ messages }, chat) => {
    messages().setActiveConversation(chat.conversationId, chat);
    await messages().openConversation(chat);
  }, context);

async function createAccount() {
  const { email, password } = await server.createAccount();
  return { email, password: password! };
}

beforeAll(async () => {
  server = await startServer();
  const [annaAccount, borisAccount] = [await createAccount(), await createAccount()];
  [anna, boris] = await Promise.all([TestClient.start(server.url), TestClient.start(server.url)]);
  annaId = await anna.signIn(annaAccount.email, annaAccount.password);
  borisId = await boris.signIn(borisAccount.email, borisAccount.password);
  withBoris = await anna.chatWith(borisId);
  withAnna = await boris.chatWith(annaId);
});

afterEach(() => server.control('PATCH', '/switches', { failNext: null, delayMs: 0 }));

afterAll(async () => {
  await Promise.all([anna?.close(), boris?.close()]);
  await server?.close();
});

test('two people exchange texts, each of which stands once in both chats', async () => {
  await open(anna, withBoris);
  await open(boris, withAnna);
  await anna.sendText(withBoris, 'Привет, Борис!');
  await boris.waitForText(withAnna, 'Привет, Борис!');
  await boris.sendText(withAnna, 'Привет, Анна!');
  await anna.waitForText(withBoris, 'Привет, Анна!');
  expect(await shownTexts(anna, withBoris)).toEqual(['Привет, Борис!', 'Привет, Анна!']);
  expect(await shownTexts(boris, withAnna)).toEqual(['Привет, Борис!', 'Привет, Анна!']);
});

test('texts arrive once and in order although answers get lost and the connection breaks', async () => {
  const texts = numbered('по порядку', 60);
  const sending = anna.run(
    async ({ messages }, { context, lines }) => {
      await Promise.all(lines.map((line) => messages().sendMessage(context, line)));
    },
    { context: withBoris, lines: texts },
  );
  const path = `/conversations/${withBoris.conversationId}/messages`;
  for (const status of ['drop', 503, 'drop']) {
    await server.control('PATCH', '/switches', { failNext: { count: 1, status, method: 'POST', path } });
    await server.control('POST', '/drop-connections', {});
    await new Promise((resolve) => setTimeout(resolve, 150));
  }
  await sending;
  await anna.run(({ messages }) => messages().flushPendingOutgoing());
  await boris.waitForText(withAnna, texts.at(-1)!);
  const arrived = (await shownTexts(boris, withAnna)).filter((text) => text?.startsWith('по порядку'));
  expect(arrived).toEqual(texts);
  const sent = (await shownTexts(anna, withBoris)).filter((text) => text?.includes('по порядку'));
  expect(sent).toEqual(texts);
}, 60_000);
