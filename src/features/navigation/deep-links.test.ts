import { beforeEach, expect, test } from 'vitest';
import { useMiniAppStore } from '@/store/mini-app-store';
import { redirectSystemPath } from './deep-links';
import { consumePendingPushOpen, type PushOpenTarget, setPushOpenListener } from './push-open';

const PACK_ID = '0f8fad5b-d9cb-469f-a165-70867728950e';

beforeEach(() => consumePendingPushOpen());

test.each([
  ['https://k.example/group-invite?token=a%2Fb', '/group-invite?token=a%2Fb'],
  ['https://k.example/space-invite?token=t', '/space-invite?token=t'],
  ['kestrup://verify?token=t', '/onboarding/verify?token=t'],
  [`https://k.example/getstickers/${PACK_ID.toUpperCase()}/`, `/stickers/pack/${PACK_ID}`],
  ['kestrup://miniapp/weather%20bot/more', '/miniapp/weather%20bot'],
  ['https://k.example/@Anna.K?startapp=x%20y', '/profile/u/anna.k?startapp=x%20y'],
  ['kestrup://expo-sharing', '/'],
])('%s leads to %s', (link, path) => {
  expect(redirectSystemPath({ path: link, initial: true })).toBe(path);
  expect(consumePendingPushOpen()).toBeNull();
});

test.each([
  'https://k.example/group-invite?token=',
  `https://k.example/getstickers/${PACK_ID.slice(1)}`,
  'kestrup://chats/Archived',
  'kestrup://chats/a/b',
  'kestrup://chats/%E0%A4%A',
  'kestrup://chats/..%2Fusers',
  'kestrup://chats/%2E%2E',
])('%s is left to the router', (link) => {
  expect(redirectSystemPath({ path: link, initial: true })).toBe(link);
  expect(consumePendingPushOpen()).toBeNull();
});

test('a chat link waits for the sign-in at startup and opens immediately later', () => {
  expect(redirectSystemPath({ path: 'KESTRUP://Chats/AbC/?messageId=m1', initial: true })).toBe('/');
  expect(consumePendingPushOpen()).toEqual({ conversationId: 'AbC', messageId: 'm1' });

  const opened: PushOpenTarget[] = [];
  const stop = setPushOpenListener((target) => opened.push(target));
  expect(redirectSystemPath({ path: 'kestrup://chats/c2?messageId=', initial: false })).toBe('');
  stop();
  expect(opened).toEqual([{ conversationId: 'c2' }]);
});

test('opening a link minimises the mini app', () => {
  useMiniAppStore.setState({ activeId: 'app' });
  redirectSystemPath({ path: 'https://k.example/group-invite?token=t', initial: false });
  expect(useMiniAppStore.getState().minimized).toBe(true);
});
