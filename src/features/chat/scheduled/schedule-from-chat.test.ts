// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { ConversationDetail } from '@/model/types/chats';
import type { GroupTopic } from '@/model/types/groups';
import { useDraftStore } from '@/store/draft-store';
import { useGroupTopicsStore } from '@/store/group-topics-store';
import { openPage } from '../../../../tests/helpers/page';
import { type ChatView, ChatViewContext } from '../chat-view';
import { openSendLater } from './schedule-from-chat';

vi.mock('expo-router', () => ({ router: {} }));
const sheet = vi.hoisted(() => ({ onScheduled: null as (() => void) | null }));
vi.mock('./send-later', () => ({
  SendLater: (props: { onScheduled(): void }) => {
    Object.assign(sheet, props);
    return null;
  },
}));

const { show } = openPage();

/** Schedules a text written in the topic "roof". `meanwhile` runs before the server responds. */
async function schedule(meanwhile: () => void) {
  const topics = [{ id: 'roof' }, { id: 'garden' }] as GroupTopic[];
  useGroupTopicsStore.setState({ byChat: { chat: topics }, selection: { chat: 'roof' } });
  useDraftStore.setState({ draftsByConversation: { 'chat/roof': 'Да', 'chat/garden': 'Давно пора' } });
  const detail = { type: 'group', topicsEnabled: true } as ConversationDetail;
  const removeText = vi.fn();
  const view = {
    chatId: 'chat',
    context: () => ({}),
    store: createStore(() => ({ detail, replyTarget: null, editTarget: null, sheet: null })),
    composer: { removeText },
  } as unknown as ChatView;
  sheet.onScheduled = null;
  openSendLater(view, { text: 'Да', markup: 'Да' });
  await act(async () => show(createElement(ChatViewContext, { value: view }, view.store.getState().sheet)));
  await vi.waitFor(() => expect(sheet.onScheduled).not.toBeNull());
  meanwhile();
  sheet.onScheduled!();
  return removeText;
}

test('a scheduled text is removed from the topic in which it was written, and from no other', async () => {
  const removeText = await schedule(() => useGroupTopicsStore.getState().select('chat', 'garden'));
  expect(removeText).not.toHaveBeenCalled();
  expect(useDraftStore.getState().draftsByConversation).toEqual({ 'chat/garden': 'Давно пора' });
});

test('a scheduled text is removed from the general thread if its topic was deleted meanwhile', async () => {
  const removeText = await schedule(() => useGroupTopicsStore.getState().remove('chat', 'roof'));
  expect(removeText).toHaveBeenCalledExactlyOnceWith('Да');
});
