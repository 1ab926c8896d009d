import { readdirSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, jest, test } from '@jest/globals';
import { router } from 'expo-router';
import { useConversationListStore } from '@/store/conversation-list-store';
import { screen, signIn, startApp, stopApp } from './app';

/** Long enough for a screen to query the database and to send its requests, which may take longer. */
const LOOK_MS = 300;
const { mock: asked } = jest.spyOn(globalThis, 'fetch');
const isAnswered = async () => {
  await Promise.allSettled(asked.results.map(({ value }) => value));
};

const ROUTES = path.resolve('src/routes');
const addresses = readdirSync(ROUTES, { recursive: true, encoding: 'utf8' })
  .filter((file) => file.endsWith('.tsx') && !/[[+_]|^index/.test(file))
  .map((file) => `/${file.replace('.tsx', '').replace('(tabs)/', '')}`);

const complaints = jest.spyOn(console, 'error');

beforeAll(async () => {
  await startApp();
  await signIn('marina_v@example.com', 'demo-pass-1');
  await screen.findByText('Игорь Соколов');
  complaints.mockClear();
});
afterAll(stopApp);

/**
 * Expects a screen to render without errors. One that fails shows a message in its place, and React logs an
 * error.
 */
async function draw(address: string) {
  router.push(address);
  await new Promise((resolve) => setTimeout(resolve, LOOK_MS));
  await isAnswered();
  expect(screen.toJSON()).not.toBeNull();
  const said = complaints.mock.calls.splice(0); // a later error is reported with the next screen
  expect(said).toEqual([]);
  router.dismissTo('/chats'); // not back: some screens close on their own, perhaps at this moment
}

test.each(addresses)('%s renders', draw);

test.each(['direct', 'group', 'system'])('a %s chat renders', async (type) => {
  const chats = useConversationListStore.getState().conversations;
  const chat = chats.find((candidate) => candidate.type === type);
  await draw(`/chats/${chat!.conversationId}`);
});
