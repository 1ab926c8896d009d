import { act, createElement } from 'react';
import { createRoot, type Root } from 'test-renderer';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore, useStore } from 'zustand';
import { setDecoyMode } from '@/core/current-account';
import type { ConversationDetail } from '@/model/types/chats';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { noteHiddenChatsActivity, useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useHiddenChatGuard } from './use-hidden-chat-guard';

const returnToList = vi.hoisted(() => vi.fn());
vi.mock('../actions/leave-chat', () => ({ returnToList }));
const store = createStore<{ detail: Partial<ConversationDetail> }>(() => ({ detail: { secret: true } }));
const view = { chatId: 'chat', store };
vi.mock('../chat-view', () => ({
  useChatView: () => view,
  useChatState: (select: (state: object) => unknown) => useStore(store, select),
}));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

let isRendered: boolean;
function Chat() {
  isRendered = !useHiddenChatGuard();
  return null;
}
let root: Root;
const openChat = () => act(async () => root.render(createElement(Chat)));

beforeEach(() => {
  root = createRoot();
  returnToList.mockClear();
  useHiddenChatsStore.setState({ revealed: false });
  useConversationListStore.setState({ conversations: [], secretIds: new Set() });
});
afterEach(async () => {
  await act(async () => root.unmount());
  setDecoyMode(false);
  vi.useRealTimers();
});

test('a hidden chat that is opened by its URL closes before the lists have loaded', async () => {
  await openChat();
  expect(returnToList).toHaveBeenCalledOnce();
});

test('a hidden chat stays open while its folder is revealed', async () => {
  useHiddenChatsStore.setState({ revealed: true });
  await openChat();
  expect(returnToList).not.toHaveBeenCalled();
});

test.each([
  ['of the open chat', true, ['song']],
  ['from elsewhere', false, []],
])('a song %s that plays for a long time keeps the folder revealed: %s', async (_where, keepsOpen, order) => {
  vi.useFakeTimers();
  noteHiddenChatsActivity();
  useHiddenChatsStore.setState({ revealed: true });
  await openChat();
  for (let currentTime = 0; currentTime < 720; currentTime += 10) {
    useAudioPlaybackStore.setState({ isPlaying: true, playingAttachmentId: 'song', order, currentTime });
    await act(async () => vi.advanceTimersByTimeAsync(10_000));
  }
  expect(useHiddenChatsStore.getState().revealed).toBe(keepsOpen);
});

test('a chat stays open if it was removed from the hidden folder', async () => {
  useConversationListStore.setState({ conversations: [{ conversationId: 'chat' }] as never });
  await openChat();
  expect(returnToList).not.toHaveBeenCalled();
});

test('comments are not rendered until it is known whether their channel is hidden, and close along with it', async () => {
  store.setState({ detail: { secret: false, discussionParentConversationId: 'channel' } });
  const loadLists = (...secretIds: string[]) =>
    act(async () =>
      useConversationListStore.setState({ isLoadingInitial: false, secretIds: new Set(secretIds) }),
    );
  await openChat();
  expect(isRendered).toBe(false);
  await loadLists();
  expect(isRendered).toBe(true);
  expect(returnToList).not.toHaveBeenCalled();
  await loadLists('channel');
  expect(returnToList).toHaveBeenCalledOnce();
});

test('behind the decoy PIN, the URL of a real chat leads to the list', async () => {
  setDecoyMode(true);
  store.setState({ detail: { secret: false } });
  await openChat();
  expect(returnToList).toHaveBeenCalledOnce();
});
