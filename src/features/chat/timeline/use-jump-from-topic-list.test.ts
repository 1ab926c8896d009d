// @vitest-environment jsdom
import { createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { TOPIC_LIST, useGroupTopicsStore } from '@/store/group-topics-store';
import { openPage } from '../../../../tests/helpers/page';
import { ChatViewContext } from '../chat-view';
import { chooseTopic } from '../threads/choose-topic';
import { createChatView } from '../view/create-chat-view';
import { useJumpFromTopicList } from './use-jump-from-topic-list';

vi.mock('expo-router', () => ({ router: {} }));
vi.mock('react-native-safe-area-context', () => ({}));

const { show } = openPage();

function Topics({ jumpAt }: { jumpAt: string }) {
  useJumpFromTopicList({ target: 'found', jumpAt });
  return null;
}

test('returning to the topic list before the requested message is found does not repeat the jump; a new request does', () => {
  const value = createChatView({ chatId: 'chat', embedded: false });
  const returnToTopics = (jumpAt: string) => {
    chooseTopic(value, TOPIC_LIST);
    show(createElement(ChatViewContext, { value }, createElement(Topics, { jumpAt })));
    show();
    return useGroupTopicsStore.getState().selection.chat;
  };
  expect(['1', '1', '2'].map(returnToTopics)).toEqual([null, TOPIC_LIST, null]);
});
