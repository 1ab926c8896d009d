// @vitest-environment jsdom
import { createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { GroupTopicList } from '@/features/groups/topics/group-topic-list';
import type { GroupTopic } from '@/model/types/groups';
import type { ConversationTimeline } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { openPage } from '../../../../tests/helpers/page';
import { type ChatView, ChatViewContext } from '../chat-view';
import type { Topics } from '../threads/use-topics';
import { TopicList } from './topic-navigation';

vi.mock('expo-router', () => ({ router: {} }));
vi.mock('react-native-safe-area-context', () => ({ useSafeAreaInsets: () => ({ top: 0 }) }));
vi.mock('@/ui/theme/platform-theme', () => ({}));
vi.mock('react-native-reanimated', () => ({}));
vi.mock('@/features/groups/topics/group-topic-bar', () => ({}));
vi.mock('@/ui/action-menu', () => ({}));
vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));

const { show } = openPage();

const topicOf = (title: string, createdAt: string) => ({ id: title, title, createdAt }) as GroupTopic;

test('a topic without a last message is displayed as empty by default', () => {
  const topics = [topicOf('Дача', '2031-05-03')];
  show(createElement(GroupTopicList, { topics, unread: {}, lastMessages: {}, onSelect: vi.fn() }));
  expect(document.body.textContent).toMatch(/Дача.?Нет сообщений/);
});

test('a topic is displayed as empty only if it is newer than the loaded history', () => {
  const topics = {
    topics: [topicOf('Дача', '2031-05-03'), topicOf('Еда', '2031-05-01')],
  } as unknown as Topics;
  const rows = [{ createdAt: '2031-05-02', systemNoticeType: 'ADDED_TO_GROUP' }];
  const timeline = { rows, hasMoreOlder: true, hasMoreNewer: false } as unknown as ConversationTimeline;
  useMessageStore.setState({ byConversation: { chat: timeline } });
  const store = createStore(() => ({ people: { names: {} } }));
  const view = { chatId: 'chat', store } as unknown as ChatView;
  show(createElement(ChatViewContext, { value: view }, createElement(TopicList, { topics })));
  expect(document.body.textContent).toMatch(/Дача.?Нет сообщений.*Еда(?!.*Нет сообщений)/);
});
