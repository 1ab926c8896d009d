// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { PLAIN_ROW } from '@/model/plain-row';
import type { GroupTopic } from '@/model/types/groups';
import type { MessageRow } from '@/model/types/timeline';
import { useConnectionStore } from '@/store/connection-store';
import { useGroupTopicsStore } from '@/store/group-topics-store';
import { useMessageStore } from '@/store/message-store';
import { EMPTY_TIMELINE } from '@/store/message-store/timeline/rows';
import { MAIN_THREAD_KEY } from '@/store/thread-read-store';
import { openPage } from '../../../../tests/helpers/page';
import { ChatViewContext } from '../chat-view';
import type { ShownThreads } from '../threads/topic-view';
import { createChatView } from '../view/create-chat-view';
import { saveScrollPosition } from './scroll-positions';
import { Timeline } from './timeline';
import { useJumpFromTopicList } from './use-jump-from-topic-list';

vi.mock('react-native-safe-area-context', () => import('../../../../tests/helpers/safe-area'));
vi.mock('expo-router', () => ({ router: {}, useIsFocused: () => true }));
vi.mock('@/ui/theme/platform-theme', () => ({}));
vi.mock('react-native-reanimated', () => ({ default: {} }));
vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));
vi.mock('@/features/emoji/reactions/effects', () => ({ noteReactionScrollActivity() {} }));
vi.mock('../contents/bot-draft', () => ({ useBotDraftRows: () => [] }));
vi.mock('../thread-navigation/new-thread-card', () => ({}));
vi.mock('./use-close-panel-on-touch', () => ({ useClosePanelOnTouch: () => ({}) }));
vi.mock('../keyboard/use-covered-bottom', () => ({ useCoveredBottom: () => 0 }));
vi.mock('../thread-navigation/thread-navigation-position', () => ({ useCoveredTop: () => 0 }));
vi.mock('./timeline-list', () => ({ TimelineList: () => null }));
vi.mock('./timeline-entry', () => ({ renderTimelineEntry: () => null }));
vi.mock('./jump-buttons', () => ({ JumpButtons: () => null, JumpButtonsSpacer: () => null }));
vi.mock('./empty-chat', () => ({ EmptyChat: () => null }));
vi.mock('./date-pill', () => ({ DatePill: () => null, useDatePill: () => ({ onViewportReport() {} }) }));

const { show } = openPage();

const FOOD = { id: 'food', title: 'Еда', createdAt: '2031-05-01T00:00:00.000Z' } as GroupTopic;
const general: ShownThreads = {
  isEnabled: true,
  topics: [FOOD],
  view: null,
  isByTopic: true,
  isBotChat: false,
  canCreate: false,
};

test('offline, a jump finds a message that is on the device, even from a topic with nothing loaded', async () => {
  useConnectionStore.setState({ isOnline: false });
  useGroupTopicsStore.setState({ byChat: { chat: [FOOD] } });
  const { createdAt } = FOOD;
  const row: Partial<MessageRow> = { ...PLAIN_ROW, key: 'a', messageId: 'a', threadId: FOOD.id, createdAt };
  const timeline = { ...EMPTY_TIMELINE, rows: [row as MessageRow], isLoadingInitial: false };
  useMessageStore.setState({ byConversation: { chat: timeline }, loadOlderHistory: async () => {} });
  const value = createChatView({ chatId: 'chat', embedded: false });
  value.store.setState({ isOpened: true });
  const messages = createElement(Timeline, { topics: general, target: 'a' });
  await act(async () => show(createElement(ChatViewContext, { value }, messages)));
  expect(useGroupTopicsStore.getState().selection.chat).toBe(FOOD.id);
});

test('while the user reads older messages, a new one gets the unread divider even if the list reports nothing, as on phones', async () => {
  const { createdAt } = FOOD;
  const [older, newer] = ['1', '2'].map((key) => {
    const row: Partial<MessageRow> = { ...PLAIN_ROW, key, sequence: key, renderText: 'Привет!', createdAt };
    return row as MessageRow;
  });
  const setRows = (rows: MessageRow[]) => {
    const timeline = { ...EMPTY_TIMELINE, rows, isLoadingInitial: false };
    useMessageStore.setState({ byConversation: { chat: timeline } });
  };
  setRows([older!]);
  const value = createChatView({ chatId: 'chat', embedded: false });
  value.store.setState({ isOpened: true });
  const messages = createElement(Timeline, { topics: { ...general, isEnabled: false, isByTopic: false } });
  await act(async () => show(createElement(ChatViewContext, { value }, messages)));
  value.store.setState({ atLiveEnd: false });
  await act(async () => setRows([newer!, older!]));
  expect(value.store.getState().unreadAnchorKey).toBe('2');
});

const jumpRequest = { target: 'a', jumpAt: '1' };
function Topics() {
  useJumpFromTopicList(jumpRequest);
  return null;
}

test('a jump from the list of topics does not wait for a saved scroll position to load', async () => {
  const row: Partial<MessageRow> = { ...PLAIN_ROW, key: 'a', messageId: 'a', createdAt: FOOD.createdAt };
  const timeline = { ...EMPTY_TIMELINE, opening: 1, rows: [row as MessageRow], isLoadingInitial: false };
  const jumpToMessage = () => new Promise<null>(() => {});
  useMessageStore.setState({ byConversation: { chat: timeline }, jumpToMessage });
  saveScrollPosition(`chat/${MAIN_THREAD_KEY}`, { key: 'left', top: 0, messageId: 'left' });
  const value = createChatView({ chatId: 'chat', embedded: false });
  value.store.setState({ isOpened: true, atLiveEnd: true, lastShown: { opening: 1, jumpKey: ',' } });
  show(createElement(ChatViewContext, { value }, createElement(Topics)));
  const messages = createElement(Timeline, { topics: general, ...jumpRequest });
  await act(async () => show(createElement(ChatViewContext, { value }, messages)));
  expect(value.store.getState().highlight?.messageId).toBe('a');
});
