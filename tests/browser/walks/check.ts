import { readBrowserState } from './browser-mocks.ts';
import { ALL_TOPICS, type Device, LOADED_BELOW, PAGE_SIZE, wasInView } from './device.ts';
import { type Chat, canBeUnread, isExpired, type Message, NO_TOPIC, type World } from './world.ts';

interface ServerUnread {
  unread: number;
  lastReadSequence: number;
}

const formatMessage = ({ number, sequence }: Message) => `№${number} (sequence ${sequence})`;

const formatMessages = (messages: Message[]) =>
  messages.length > 6
    ? `${messages.slice(0, 5).map(formatMessage).join(', ')} and ${messages.length - 5} more`
    : messages.map(formatMessage).join(', ');

async function fetchUnread(world: World, { chatId, post }: Chat): Promise<ServerUnread> {
  const get = <Result>(path: string) =>
    world.request<Result>(world.reader, 'GET', `/conversations/${chatId}${path}`);
  const [{ conversation }, { cursors }] = await Promise.all([
    get<{ conversation: { unreadCount: number } }>(''),
    get<{ cursors: { userId: string; lastReadSeq: string | null }[] }>('/read-cursors'),
  ]);
  const ownCursor = cursors.find(({ userId }) => userId === world.reader.userId);
  const unread = post ? await fetchUnreadAtPost(world, post) : conversation.unreadCount;
  return { unread, lastReadSequence: Number(ownCursor?.lastReadSeq ?? 0) };
}

/**
 * Returns the unread count from the post: a reader who has never opened the comments has no count of their
 * own there.
 */
async function fetchUnreadAtPost(world: World, { id, chat }: Message): Promise<number> {
  const { messages } = await world.request<{ messages: { id: string; discussionUnreadCount: number }[] }>(
    world.reader,
    'GET',
    `/conversations/${chat.chatId}/messages?aroundMessageId=${id}&limit=1`,
  );
  return messages.find((message) => message.id === id)!.discussionUnreadCount;
}

/** Returns the messages that count as read although they were never in view. */
const findWronglyRead = ({ messages }: Chat, lastReadSequence: number, devices: Device[]): Message[] =>
  messages.filter(
    (message) => canBeUnread(message) && message.sequence <= lastReadSequence && !wasInView(devices, message),
  );

/**
 * Throws if a message that no one has seen already counts as read. Has to run before the reader looks at the
 * new messages.
 */
export async function checkUnseenIsUnread(world: World, devices: Device[]) {
  for (const chat of world.chats) {
    const wronglyRead = findWronglyRead(chat, (await fetchUnread(world, chat)).lastReadSequence, devices);
    if (wronglyRead.length > 0)
      throw new Error(
        `${chat.name}: count as read although no one has seen them: ${formatMessages(wronglyRead)}`,
      );
  }
}

interface DisplayedCounts {
  /** In the chat list, by chat; null if its row is not in view. */
  rows: Record<string, number | null>;
  badge: number;
  /** On the button that scrolls to the newest message; null if it is not displayed. */
  scrollButton: number | null;
  /** At the post with comments; null if it is out of view, or if there are too many to display a number. */
  comments: number | null;
  /** By title. */
  topics: Record<string, number>;
}

/** Reads the unread counts that a device displays. */
const readDisplayedCounts = async (device: Device, chats: Chat[]): Promise<DisplayedCounts> => {
  const { badge } = await readBrowserState(device.page);
  const countsInPage = await device.page.evaluate(
    ({ chats, topic }) => {
      /** Returns the unread count at the end of an accessible name. */
      const readCount = (element: Element | null | undefined) =>
        Number(/\d+$/.exec(element?.getAttribute('aria-label') ?? '')?.[0] ?? 0);
      const isInView = (row: HTMLElement | null) => {
        const { x = 0, y = 0 } = row?.getBoundingClientRect() ?? {};
        return row?.contains(document.elementFromPoint(x + 5, y + 5)) ?? false;
      };
      const rows = chats.map((id) => {
        const row = document.getElementById(`chat-row-${id}`);
        return [id, isInView(row) ? readCount(row!.querySelector('[aria-label^="Непрочитанных"]')) : null];
      });
      const buttons = [...document.querySelectorAll('[aria-label^="К последнему сообщению"]')];
      // Another chat may be below.
      const scrollButton = buttons.findLast((button) => button.checkVisibility());
      // The unread count follows directly, as in «120 комментариев99+».
      const [, unreadComments, plusSign] =
        [...document.querySelectorAll('[role=log] [role=button]')]
          .filter((button) => button.checkVisibility())
          .map(({ textContent }) => /\d+ комментари[ейвя]+(\d*)(\+?)/.exec(textContent))
          .findLast((match) => match !== null) ?? [];
      const tabLists = [...document.querySelectorAll('[role=tablist]')];
      const topicTabs = tabLists.findLast(
        (element) => element.checkVisibility() && element.textContent.includes(topic),
      );
      const tabs = [...(topicTabs?.querySelectorAll('[role=tab]') ?? [])];
      return {
        rows: Object.fromEntries(rows),
        scrollButton: scrollButton ? readCount(scrollButton) : null,
        comments: unreadComments === undefined || plusSign ? null : Number(unreadComments),
        topics: Object.fromEntries(
          tabs.map((tab) => [tab.getAttribute('aria-label')!.split(',')[0]!, readCount(tab)]),
        ),
      };
    },
    { chats: chats.map(({ chatId }) => chatId), topic: NO_TOPIC },
  );
  return { badge, ...countsInPage };
};

const listUnread = ({ messages, lastReadSequence }: Chat) =>
  messages.filter((message) => canBeUnread(message) && message.sequence > lastReadSequence);

/** Checks that the server counts as read what was seen, and nothing else. */
async function checkServer(world: World, devices: Device[], chat: Chat): Promise<string[]> {
  const { unread, lastReadSequence } = await fetchUnread(world, chat);
  chat.lastReadSequence = lastReadSequence;
  const wronglyRead = findWronglyRead(chat, lastReadSequence, devices);
  const unreadMessages = listUnread(chat);
  // The server only stores up to where a chat was read: messages after an unseen one stay unread, too.
  const firstUnseenIndex = unreadMessages.findIndex(({ number }) => !world.seen.has(number));
  const wronglyUnread = firstUnseenIndex === -1 ? unreadMessages : unreadMessages.slice(0, firstUnseenIndex);
  return [
    wronglyRead.length > 0 &&
      `${chat.name}: count as read although no one has seen them: ${formatMessages(wronglyRead)}`,
    wronglyUnread.length > 0 &&
      `${chat.name}: were seen, but still count as unread: ${formatMessages(wronglyUnread)}`,
    unread !== unreadMessages.length &&
      `${chat.name}: the server counts ${unread} unread messages instead of ${unreadMessages.length}`,
  ].filter((fault) => fault !== false);
}

/** Checks that a device displays the correct unread counts. */
async function checkDevice(world: World, device: Device, badgeCount: number): Promise<string[]> {
  const faults: string[] = [];
  const { rows, badge, scrollButton, comments, topics } = await readDisplayedCounts(device, world.chats);
  const isUnseen = ({ number }: Message) => !device.glimpsed.has(number);
  /** A count may already leave out messages that were seen on this device, but do not count as read yet. */
  const checkCount = (label: string, displayed: number | null, max: number, min: number) => {
    if (displayed === null || (displayed >= min && displayed <= max)) return;
    const expected = min === max ? max : `${min} to ${max}`;
    faults.push(`${label} of the ${device.name} shows ${displayed} instead of ${expected}`);
  };

  checkCount('the badge', badge, badgeCount, badgeCount);
  for (const chat of world.chats) {
    const unreadMessages = listUnread(chat);
    // For a reader who has never read any comments, the post only shows their total.
    const countAtPost = chat.lastReadSequence > 0 ? comments : null;
    const displayed = chat.post ? countAtPost : rows[chat.chatId]!;
    checkCount(
      `${chat.name}: the ${chat.post ? 'post' : 'list'}`,
      displayed,
      unreadMessages.length,
      unreadMessages.filter(isUnseen).length,
    );
  }
  const { chat } = device;
  if (!chat) return faults;

  const inView = await device.listInView();
  if (inView.length === 0 && device.messages.some((message) => !isExpired(message))) {
    faults.push(`${chat.name}: the ${device.name} shows none of its messages`);
  }
  const unreadMessages = listUnread(chat);
  const lastVisibleSequence = Math.max(0, ...inView.map(({ sequence }) => sequence));
  const displayedMessages = unreadMessages.filter((message) => device.messages.includes(message));
  const unseenBelow = displayedMessages.filter(
    (message) => message.sequence > lastVisibleSequence && isUnseen(message),
  );
  // Topics only count the messages that are loaded.
  const areAllLoaded = chat.messages.length <= PAGE_SIZE;
  const areAllCounted = device.topic === ALL_TOPICS || areAllLoaded;
  checkCount(
    `${chat.name}: the scroll button`,
    scrollButton,
    displayedMessages.length,
    areAllCounted ? unseenBelow.length : 0,
  );
  if (scrollButton === null && unseenBelow.length > 0) {
    faults.push(
      `${chat.name}: the ${device.name} has no button that scrolls down to ${formatMessages(unseenBelow)}`,
    );
  }
  // Without a scroll button, the chat is at its end.
  const areNewestLoaded = scrollButton === null || (areAllLoaded && unreadMessages.length <= LOADED_BELOW);
  const unseenLoaded = areNewestLoaded ? chat.messages.slice(-PAGE_SIZE / 2).filter(isUnseen) : [];
  for (const [topic, displayed] of Object.entries(topics)) {
    const inTopic = unreadMessages.filter((message) => [ALL_TOPICS, message.topic].includes(topic));
    const min = inTopic.filter((message) => unseenLoaded.includes(message)).length;
    checkCount(`${chat.name}: the tab «${topic}»`, displayed, inTopic.length, min);
  }
  return faults;
}

/**
 * Returns descriptions of everything that is wrong. Only glimpsed messages may count as read, seen ones must,
 * and every displayed count has to match the remaining ones.
 */
export async function findFaults(world: World, devices: Device[]): Promise<string[]> {
  const faults: string[] = [];
  for (const chat of world.chats) faults.push(...(await checkServer(world, devices, chat)));
  if (faults.length > 0) return faults;
  const { badgeCount } = await world.request<{ badgeCount: number }>(
    world.reader,
    'GET',
    '/me/unread-counts',
  );
  for (const device of devices) faults.push(...(await checkDevice(world, device, badgeCount)));
  return faults;
}
