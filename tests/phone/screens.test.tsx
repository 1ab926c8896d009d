import { readdirSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, jest, test } from '@jest/globals';
import { router } from 'expo-router';
import { useConversationListStore } from '@/store/conversation-list-store';
import { screen, signIn, startApp, stopApp } from './app';

/**
 * Long enough for a screen to query the database and send its requests. Their responses are awaited
 * separately.
 */
const RENDER_MS = 300;
const { mock: fetchMock } = jest.spyOn(globalThis, 'fetch');
const waitForResponses = async () => {
  await Promise.allSettled(fetchMock.results.map(({ value }) => value));
};

const ROUTES = path.resolve('src/routes');
/** All screens whose path has no parameters, such as `[handle]`. */
const paths = readdirSync(ROUTES, { recursive: true, encoding: 'utf8' })
  .filter((file) => file.endsWith('.tsx') && !/[[+_]|^index/.test(file))
  .map((file) => `/${file.replace('.tsx', '').replace('(tabs)/', '')}`);

const consoleError = jest.spyOn(console, 'error');

beforeAll(async () => {
  await startApp();
  await signIn('marina_v@example.com', 'demo-pass-1');
  await screen.findByText('Игорь Соколов');
  consoleError.mockClear();
});
afterAll(stopApp);

/**
 * Expects a screen to render without errors. One that fails shows a message in its place, and React logs an
 * error.
 */
async function expectToRender(route: string) {
  router.push(route);
  await new Promise((resolve) => setTimeout(resolve, RENDER_MS));
  await waitForResponses();
  expect(screen.toJSON()).not.toBeNull();
  const errors = consoleError.mock.calls.splice(0); // a later error is reported with the next screen
  expect(errors).toEqual([]);
  router.dismissTo('/chats'); // not back: some screens close on their own, perhaps at this moment
}

test.each(paths)('%s renders', expectToRender);

test.each(['direct', 'group', 'system'])('a %s chat renders', async (type) => {
  const chats = useConversationListStore.getState().conversations;
  const chat = chats.find((chat) => chat.type === type);
  await expectToRender(`/chats/${chat!.conversationId}`);
});
