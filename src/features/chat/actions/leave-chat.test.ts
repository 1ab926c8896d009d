import { beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { TOPIC_LIST, useGroupTopicsStore } from '@/store/group-topics-store';
import { useWidePaneStore } from '@/store/layout-store';
import { useSpacesStore } from '@/store/spaces-store';
import type { ChatView } from '../chat-view';
import { openChatSearch } from '../search/open-search';
import { chooseTopic } from '../threads/choose-topic';
import { leaveChat } from './leave-chat';

const router = vi.hoisted(() => ({
  canGoBack: vi.fn(),
  back: vi.fn(() => 'back'),
  dismissTo: vi.fn((path: string) => `to ${path}`),
  navigate: vi.fn(),
  replace: vi.fn((path: string) => `to ${path} in its place`),
}));
vi.mock('expo-router', () => ({ router }));
beforeEach(() => vi.clearAllMocks());

const viewOf = (detail: object, embedded = false) =>
  ({ embedded, store: createStore(() => ({ detail, discussionParent: null })) }) as unknown as ChatView;
const getNavigation = () =>
  [router.back, router.dismissTo, router.replace].flatMap((method) =>
    method.mock.results.map(({ value }) => value),
  );

const person = { participant: { isBot: false } };
const bot = { participant: { isBot: true } };
test.each([
  ['a chat', 'back', person, {}, true],
  ['a chat opened by URL', 'to /chats in its place', person, {}, false],
  ['a chat opened from a notification', 'to /chats', person, { fromPush: true }, true],
  ['a bot', 'to /chats', bot, {}, true],
  ['a bot opened from the feed', 'back', bot, { fromFeed: true }, true],
])('leaving %s leads %s', (_, expected, detail, origin, canGoBack) => {
  router.canGoBack.mockReturnValue(canGoBack);
  leaveChat(viewOf({ ...detail, spaceId: 'work' }), { fromPush: false, fromFeed: false, ...origin });
  expect(getNavigation()).toEqual([expected]);
});

test("leaving a chat opened from another space's notification leads to the chats of that space", () => {
  router.canGoBack.mockReturnValue(true);
  leaveChat(viewOf({ spaceId: 'work' }), { fromPush: true, fromFeed: false });
  expect(useSpacesStore.getState().activeSpaceId).toBe('work');
});

test('in the pane, comments lead back to their post, and any other chat closes', () => {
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

test('in the pane, a chat opened from the feed leads back to the feed', () => {
  useWidePaneStore.getState().select('chat', null, { fromFeed: true });
  leaveChat(viewOf(person, true), { fromPush: false, fromFeed: false });
  expect(useWidePaneStore.getState()).toMatchObject({ chatId: null, fromFeed: false });
  expect(router.navigate).toHaveBeenCalledExactlyOnceWith('/feed');
});

const selectedTopic = () => useGroupTopicsStore.getState().selection.group;

test.each<[string, (view: ChatView) => void, (view: ChatView) => unknown]>([
  ['the chat', (view) => leaveChat(view, { fromPush: false, fromFeed: false }), () => getNavigation().length],
  ['the topic for another', (view) => chooseTopic(view, 'food'), () => selectedTopic() === 'food'],
  [
    'the topic for the list of topics',
    (view) => chooseTopic(view, TOPIC_LIST),
    () => selectedTopic() === TOPIC_LIST,
  ],
  ['the composer for search', openChatSearch, (view) => view.store.getState().search],
])('leaving %s while recording asks before discarding the voice message', (_, leave, hasLeft) => {
  const state = {
    detail: person,
    discussionParent: null,
    isRecording: true,
    discardRequest: null,
    search: null,
  };
  const view = { chatId: 'group', embedded: false, store: createStore(() => state) } as unknown as ChatView;
  leave(view);
  expect(hasLeft(view)).toBeFalsy();
  view.store.getState().discardRequest?.onDiscard();
  expect(hasLeft(view)).toBeTruthy();
});
