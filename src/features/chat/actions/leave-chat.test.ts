import { beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { useWidePaneStore } from '@/store/layout-store';
import { useSpacesStore } from '@/store/spaces-store';
import type { ChatView } from '../contract';
import { leaveChat } from './leave-chat';

const router = vi.hoisted(() => ({
  canGoBack: vi.fn(),
  back: vi.fn(() => 'back'),
  dismissTo: vi.fn((path: string) => `to ${path}`),
  navigate: vi.fn(),
  replace: vi.fn((path: string) => `replaced by ${path}`),
}));
vi.mock('expo-router', () => ({ router }));
beforeEach(() => vi.clearAllMocks());

const viewOf = (detail: object, embedded = false) =>
  ({ embedded, store: createStore(() => ({ detail, discussionParent: null })) }) as unknown as ChatView;
const taken = () =>
  [router.back, router.dismissTo, router.replace].flatMap((way) =>
    way.mock.results.map(({ value }) => value),
  );

const person = { participant: { isBot: false } };
const bot = { participant: { isBot: true } };
test.each([
  ['a chat', person, {}, true, 'back'],
  ['a chat opened by its address', person, {}, false, 'replaced by /chats'],
  ['a notification', person, { fromPush: true }, true, 'to /chats'],
  ['a bot', bot, {}, true, 'to /chats'],
  ['a bot of the feed', bot, { fromFeed: true }, true, 'back'],
])('from %s', (_, detail, origin, canGoBack, way) => {
  router.canGoBack.mockReturnValue(canGoBack);
  leaveChat(viewOf({ ...detail, spaceId: 'work' }), { fromPush: false, fromFeed: false, ...origin });
  expect(taken()).toEqual([way]);
});

test('a notification of another space leads to the chats of that space', () => {
  router.canGoBack.mockReturnValue(true);
  leaveChat(viewOf({ spaceId: 'work' }), { fromPush: true, fromFeed: false });
  expect(useSpacesStore.getState().activeSpaceId).toBe('work');
});

test('in the pane comments lead back to their post, every other chat closes', () => {
  const thread = {
    isDiscussionThread: true,
    discussionParentConversationId: 'channel',
    discussionParentMessageId: 'post',
  };
  leaveChat(viewOf(thread, true), { fromPush: false, fromFeed: false });
  expect(useWidePaneStore.getState()).toMatchObject({ chatId: 'channel', targetMessageId: 'post' });
  leaveChat(viewOf(person, true), { fromPush: false, fromFeed: false });
  expect(useWidePaneStore.getState().chatId).toBeNull();
});

test('in the pane what was opened from the feed leads back there', () => {
  useWidePaneStore.getState().select('chat', null, { fromFeed: true });
  leaveChat(viewOf(person, true), { fromPush: false, fromFeed: false });
  expect(useWidePaneStore.getState()).toMatchObject({ chatId: null, fromFeed: false });
  expect(router.navigate).toHaveBeenCalledExactlyOnceWith('/feed');
});
