// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { setActiveAccountScope } from '@/core/account-scope';
import { openChatScreen } from '@/features/navigation/open-chat';
import type { ConversationContext, ConversationTimeline, MessageRow } from '@/model/types/timeline';
import type { LocalConversationRecord } from '@/storage/types';
import { useConversationListStore } from '@/store/conversation-list-store';
import { ALL_TOPICS } from '@/store/group-topics-store';
import { ownReadMark, useMessageStore } from '@/store/message-store';
import { useBotThreadReadStore } from '@/store/thread-read-store';
import { openPage } from '../../../../tests/helpers/page';
import { type ChatView, ChatViewContext } from '../chat-view';
import type { ShownThreads } from '../threads/topic-view';
import { loadMoreHistory } from './load-more-history';
import type { TimelineListHandle, ViewportReport, VisibleEntry } from './timeline-list-types';
import { useReadTracking } from './use-read-tracking';

vi.mock('expo-router', () => ({ router: {} }));

const { show } = openPage();

const FOOD = { id: 'food', title: 'Еда', createdAt: '2031-05-01T00:00:00.000Z' };
const topics: ShownThreads = {
  isEnabled: true,
  topics: [FOOD],
  view: FOOD.id,
  isByTopic: true,
  isBotChat: false,
  canCreate: false,
};
const start = { position: null, unreadAnchorKey: null, readTo: 0n };

/**
 * Creates the newest messages of a chat unread for days. Every other one is in the topic, up to a position.
 */
const createNewestRows = (count: number, inTopic = count) =>
  Array.from({ length: count }, (_, index) => {
    const sequence = String(5000 - index);
    const threadId = index % 2 || index >= inTopic ? null : FOOD.id;
    return { key: sequence, sequence, threadId, createdAt: FOOD.createdAt } as MessageRow;
  });

let userCount = 0;
/** Starts without the read marks of earlier tests. */
const signInAsNewUser = () => setActiveAccountScope(`user-${++userCount}`);

const goToUnread = vi.fn();
const isInSight = vi.fn((_: VisibleEntry) => true);
const isJumpPending = vi.fn(() => false);
const list = { current: { isInSight, getPositionedAt: () => 0 } as unknown as TimelineListHandle };
let reading: ReturnType<typeof useReadTracking>;
let renderCount = 0;
type MessagesProps = { rows: MessageRow[]; view: string | null; changes: Partial<ConversationTimeline> };
/** A single row counts as the whole history of the chat. */
function Messages({ rows, view, changes }: MessagesProps) {
  renderCount++;
  const hasMoreNewer = Number(rows[0]!.sequence) < 5000;
  const hasMoreOlder = rows.length > 1;
  const timeline = {
    rows,
    hasMoreOlder,
    hasMoreNewer,
    unreadCount: 5000,
    ...changes,
  } as ConversationTimeline;
  reading = useReadTracking(rows, { ...topics, view, isByTopic: view !== ALL_TOPICS }, timeline, start, {
    list,
    isJumpPending,
    goToUnread,
    onSeen() {},
  });
  return null;
}

function openTopic() {
  goToUnread.mockClear();
  const store = createStore(() => ({
    detail: null,
    atLiveEnd: false,
    unreadInChat: 0,
    unreadBelow: 0,
    unreadAnchorKey: null,
  }));
  const view = { chatId: 'chat', store } as unknown as ChatView;
  const render = (rows: MessageRow[], topic: string | null = FOOD.id, changes = {}) => {
    const messages = createElement(Messages, { key: topic, rows, view: topic, changes });
    show(createElement(ChatViewContext, { value: view }, messages));
  };
  /** Reports that the list is at its end, with these messages in view. */
  const showAtEnd = (shown: MessageRow[], changes: Partial<ViewportReport> = {}) => {
    const visible = shown.map((row) => ({ entry: { row }, top: 0, bottom: 50 }));
    const report = { visible, height: 500, toEnd: 0, isUserScroll: false, ...changes };
    reading.onViewportReport(report as unknown as ViewportReport);
  };
  const load = (count: number) => {
    const rows = createNewestRows(count);
    render(rows);
    showAtEnd([rows[0]!]);
  };
  return { store, render, showAtEnd, load };
}

test('a topic whose first unread message is too far up starts where the search for it ended', () => {
  const { store, load } = openTopic();
  load(40);
  load(780); // the search ends after 800 messages
  expect(reading.needsOlderHistory()).toBe(true);
  expect(goToUnread).not.toHaveBeenCalled();
  load(820);
  expect(goToUnread).toHaveBeenCalledExactlyOnceWith('4182');
  expect(store.getState().unreadBelow).toBe(410);
});

test('a topic starts where the search for its first unread message ended, even if the last page has none of its messages', () => {
  const { render, load } = openTopic();
  load(780);
  render(createNewestRows(820, 780));
  expect(goToUnread).toHaveBeenCalledExactlyOnceWith('4222');
});

test('a topic starts where the search for its first unread message ended, even if the last page loads before the heights in view are known', () => {
  const { render, showAtEnd } = openTopic();
  render(createNewestRows(780));
  const [last] = createNewestRows(1);
  showAtEnd([last!], { isSettling: true });
  render(createNewestRows(820));
  showAtEnd([last!]);
  expect(goToUnread).toHaveBeenCalledExactlyOnceWith('4182');
});

test.each([
  ['a topic scrolls to its first unread message even if that message loads later', ''],
  ['a topic does not scroll back after the user has jumped to the newest message', 'to the end'],
  ['a topic does not scroll back while the user is jumping to another message', 'elsewhere'],
])('%s', (_, destination) => {
  const { store, render, showAtEnd } = openTopic();
  const rows = createNewestRows(10);
  const seen = rows.slice(6).map((row) => ({ ...row, isOwn: true }));
  render(seen, FOOD.id, { hasMoreOlder: false });
  showAtEnd([seen[0]!]);
  const chat = { rows: [...rows.slice(2, 6), ...seen], hasMoreOlder: false } as ConversationTimeline;
  isJumpPending.mockReturnValue(destination === 'elsewhere');
  render(chat.rows, FOOD.id, { hasMoreOlder: false });
  isJumpPending.mockReturnValue(false);
  useMessageStore.setState({ byConversation: { chat } });
  if (destination === 'to the end') act(() => reading.markReadToEnd());
  showAtEnd([chat.rows[0]!]);
  expect(store.getState().unreadAnchorKey).toBe('4996');
  expect(goToUnread.mock.calls).toEqual(destination ? [] : [['4996']]);
});

const setListedUnread = (unreadCount: number) =>
  act(() =>
    useConversationListStore.setState({
      conversations: [{ conversationId: 'chat', unreadCount }] as LocalConversationRecord[],
    }),
  );

/** Opens a topic with its newest message in view, in a focused window. */
function openInView() {
  vi.useFakeTimers();
  vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  useMessageStore.setState({ activeConversationId: 'chat' });
  const { store, load } = openTopic();
  load(1);
  return { getUnread: () => store.getState().unreadBelow };
}

test('messages that are displayed only until the chat of a tapped notification opens stay unread', async () => {
  const chatRequest = Promise.withResolvers<string>();
  const opening = openChatScreen(() => chatRequest.promise, { fromPush: true });
  const closedTopic = openInView();
  vi.advanceTimersByTime(2000);
  show();
  expect(closedTopic.getUnread()).toBe(1);

  const { getUnread } = openInView();
  vi.advanceTimersByTime(2000);
  expect(getUnread()).toBe(1);
  chatRequest.reject(new Error('no such chat'));
  await expect(opening).rejects.toThrow();
  vi.advanceTimersByTime(2000);
  expect(getUnread()).toBe(0);
});

test.each([
  ['something covers them', () => isInSight.mockReturnValue(false), () => isInSight.mockReturnValue(true)],
  [
    'the list is scrolling to another message',
    () => isJumpPending.mockReturnValue(true),
    () => isJumpPending.mockReturnValue(false),
  ],
])('messages stay unread while %s, and for a moment longer', (_, start, stop) => {
  start();
  const { getUnread } = openInView();
  vi.advanceTimersByTime(5000);
  expect(getUnread()).toBe(1);
  stop();
  vi.advanceTimersByTime(390);
  expect(getUnread()).toBe(1);
  vi.advanceTimersByTime(500);
  expect(getUnread()).toBe(0);
});

test('scrolling on while another chat is still being requested counts as reading', async () => {
  openInView();
  show();
  const chatRequest = Promise.withResolvers<string>();
  const opening = openChatScreen(() => chatRequest.promise);
  const { store, render, showAtEnd } = openTopic();
  const rows = createNewestRows(5);
  render(rows);
  for (const index of [4, 2, 0]) {
    showAtEnd([rows[index]!], { isUserScroll: true });
    vi.advanceTimersByTime(1000);
  }
  chatRequest.reject(new Error('no such chat'));
  await expect(opening).rejects.toThrow();
  vi.advanceTimersByTime(1000);
  expect(store.getState().unreadBelow).toBe(0);
});

test('messages that leave the view right after the chat opens, without the user scrolling, stay unread', () => {
  openInView();
  show();
  const { store, render, showAtEnd } = openTopic();
  const rows = createNewestRows(3);
  render(rows);
  showAtEnd([rows[2]!, rows[0]!]);
  vi.advanceTimersByTime(50);
  showAtEnd([rows[2]!]);
  vi.advanceTimersByTime(1000);
  expect(store.getState().unreadBelow).toBe(1);
});

test.each([
  ['', false],
  [', even if an image above grows', true],
])('scrolling on right after the chat opens marks everything above as read%s', (_, grows) => {
  openInView();
  show();
  const { store, render, showAtEnd } = openTopic();
  const rows = createNewestRows(5);
  render(rows);
  showAtEnd([rows[4]!]);
  for (const index of [2, 0]) {
    vi.advanceTimersByTime(50);
    showAtEnd([rows[index]!], { isUserScroll: true });
  }
  vi.advanceTimersByTime(150);
  if (grows) showAtEnd([rows[0]!], { isSettling: true });
  showAtEnd([rows[0]!]); // the list has come to rest
  vi.advanceTimersByTime(1000);
  expect(store.getState().unreadBelow).toBe(0);
});

test.each([
  ['arrives while the list is scrolling away stays unread', true, 1],
  ['arrived a moment earlier is read', false, 0],
])('a message that %s', (_, isSettling, unread) => {
  signInAsNewUser();
  openInView();
  show();
  setListedUnread(0);
  const { store, render, showAtEnd } = openTopic();
  const own = createNewestRows(40).map((row) => ({ ...row, isOwn: true }));
  const newMessage = { ...own[0]!, key: '5001', sequence: '5001', isOwn: false };
  render(own, ALL_TOPICS);
  showAtEnd([own[0]!]);
  vi.advanceTimersByTime(1000);
  render([newMessage, ...own], ALL_TOPICS);
  showAtEnd([newMessage], { isSettling });
  showAtEnd([own[30]!]);
  vi.advanceTimersByTime(1000);
  expect(store.getState().unreadBelow).toBe(unread);
});

test('the list returns to a new message that the next ones push out of view, even before they have slid in', () => {
  signInAsNewUser();
  openInView();
  show();
  setListedUnread(0);
  const { render, showAtEnd } = openTopic();
  const rows = createNewestRows(3).map((row) => ({ ...row, sequence: String(Number(row.sequence) + 2) }));
  render(rows.slice(2), ALL_TOPICS);
  showAtEnd([rows[2]!]);
  vi.advanceTimersByTime(1000);
  for (const index of [1, 0]) {
    render(rows.slice(index), ALL_TOPICS);
    showAtEnd([rows[index]!], { isSliding: true });
  }
  expect(goToUnread).toHaveBeenCalledExactlyOnceWith(rows[1]!.key);
});

test('in a window without focus, the list stays at the first of several new messages', () => {
  openInView();
  show();
  const { render, showAtEnd } = openTopic();
  const rows = createNewestRows(6).map((row) => ({ ...row, sequence: String(Number(row.sequence) + 5) }));
  const showNewest = (count: number) => {
    render(rows.slice(-count), ALL_TOPICS);
    showAtEnd(rows.slice(-count).slice(0, 2).reverse());
    vi.advanceTimersByTime(1000);
  };
  showNewest(2);
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  showNewest(3);
  showNewest(4);
  expect(goToUnread).not.toHaveBeenCalled();
  showNewest(5);
  expect(goToUnread).toHaveBeenCalledExactlyOnceWith('4997');
});

test('a message covered by suggestions is read once they are gone, and everything above it immediately', () => {
  openInView();
  show();
  const { store, render, showAtEnd } = openTopic();
  const rows = createNewestRows(3);
  const [last, , first] = rows;
  isInSight.mockImplementation(({ entry }) => entry.row !== last);
  render(rows);
  showAtEnd([first!, last!]);
  vi.advanceTimersByTime(1000);
  expect(store.getState().unreadBelow).toBe(1);
  isInSight.mockReturnValue(true);
  vi.advanceTimersByTime(1000);
  expect(store.getState().unreadBelow).toBe(0);
});

test('a topic that is displayed only during a jump to another one stays unread', () => {
  isJumpPending.mockReturnValue(true);
  const { getUnread } = openInView();
  isJumpPending.mockReturnValue(false);
  show();
  expect(getUnread()).toBe(1);
});

test('switching from one topic to the next marks both as seen, however quickly', () => {
  const { seed } = useBotThreadReadStore.getState();
  seed('chat', 0n);
  openInView();
  const { render, showAtEnd } = openTopic();
  const rows = createNewestRows(2);
  render(rows, null);
  showAtEnd([rows[1]!]);
  vi.advanceTimersByTime(500);
  expect(useBotThreadReadStore.getState().byChat.chat?.seen).toEqual(new Set([5000n, 4999n]));
});

test('a topic that was read to its end stays read when older messages load in another one', () => {
  signInAsNewUser();
  useBotThreadReadStore.getState().seed('chat', 0n);
  const { store, render } = openTopic();
  const chat = {
    rows: createNewestRows(40),
    hasMoreOlder: true,
    hasMoreNewer: false,
  } as ConversationTimeline;
  useMessageStore.setState({ byConversation: { chat } });
  render(chat.rows);
  act(() => reading.markReadToEnd());
  render(createNewestRows(40), null);
  render(createNewestRows(80), null);
  render(createNewestRows(80));
  expect(store.getState().unreadBelow).toBe(0);
});

test('a new unread count in the chat list does not re-render the messages', () => {
  setListedUnread(5000);
  const { store, render } = openTopic();
  render(createNewestRows(2));
  renderCount = 0;
  setListedUnread(4000);
  expect([store.getState().unreadInChat, renderCount]).toEqual([4000, 0]);
});

test("a new message below many of the user's own is read when seen, without loading older history", () => {
  signInAsNewUser();
  openInView();
  show();
  setListedUnread(0);
  const { store, render, showAtEnd } = openTopic();
  store.setState({ atLiveEnd: true });
  const own = createNewestRows(40).map((row) => ({ ...row, isOwn: true }));
  const newMessage = { ...own[0]!, key: '5001', sequence: '5001', isOwn: false };
  for (const rows of [own, [newMessage, ...own]]) {
    render(rows, ALL_TOPICS);
    showAtEnd([rows[0]!]);
    vi.advanceTimersByTime(1000);
  }
  expect([ownReadMark('chat'), reading.needsOlderHistory()]).toEqual([5001n, false]);
});

test("an unread message above many of the user's own stays unread when newer ones are seen", () => {
  signInAsNewUser();
  openInView();
  show();
  setListedUnread(1);
  const { store, render, showAtEnd } = openTopic();
  store.setState({ atLiveEnd: true });
  const own = createNewestRows(40).map((row) => ({ ...row, isOwn: true }));
  const newMessage = { ...own[0]!, key: '5001', sequence: '5001', isOwn: false };
  const unread = { ...own[0]!, key: '4960', sequence: '4960', isOwn: false };
  // The chat list does not count messages that arrive in view.
  for (const rows of [own, [newMessage, ...own], [newMessage, ...own, unread]]) {
    render(rows, ALL_TOPICS);
    showAtEnd([rows[0]!]);
    vi.advanceTimersByTime(1000);
  }
  expect(store.getState().unreadBelow).toBe(1);
});

test('the search for the read position continues above the start of a topic', () => {
  signInAsNewUser();
  setListedUnread(1);
  const { render } = openTopic();
  const [newMessage, ...older] = createNewestRows(40);
  const rows = [
    newMessage!,
    ...older.map((row) => ({ ...row, isOwn: true, createdAt: '2031-04-01T00:00:00.000Z' })),
  ];
  render(rows);
  const loadOlderHistory = vi.fn(async () => {});
  const chat = { rows, hasMoreOlder: true, hasMoreNewer: false } as ConversationTimeline;
  useMessageStore.setState({ byConversation: { chat }, loadOlderHistory });
  const atEnd = { visible: [], height: 500, toStart: 5000, toEnd: 0 } as unknown as ViewportReport;
  loadMoreHistory(
    { conversationId: 'chat' } as ConversationContext,
    atEnd,
    topics,
    reading.needsOlderHistory(),
  );
  expect(loadOlderHistory).toHaveBeenCalled();
});

test('older history loads to find out how far the chat was read, but not while its first unread message is an estimate', () => {
  setListedUnread(5);
  const { render } = openTopic();
  render(createNewestRows(40), ALL_TOPICS);
  expect(reading.needsOlderHistory()).toBe(true);
  render(createNewestRows(40), ALL_TOPICS, { isAnchorEstimated: true });
  expect(reading.needsOlderHistory()).toBe(false);
});

test('messages read on another device are subtracted once, even if the chat list is updated first', () => {
  signInAsNewUser();
  setListedUnread(5000);
  const { store, render } = openTopic();
  const rows = createNewestRows(100).slice(60);
  render(rows, ALL_TOPICS);
  setListedUnread(4990);
  render(rows, ALL_TOPICS, { readElsewhere: '4910' });
  expect(store.getState().unreadBelow).toBe(4990);
});

test('comments read to their end on another device are no longer unread, even if they are not loaded here', () => {
  signInAsNewUser();
  const { store, render } = openTopic();
  const rows = createNewestRows(100).slice(60);
  render(rows, ALL_TOPICS);
  expect(store.getState().unreadBelow).toBe(5000);
  render(rows, ALL_TOPICS, { readElsewhere: '5000' });
  expect(store.getState().unreadBelow).toBe(0);
});
