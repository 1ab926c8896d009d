import { surroundingsOf } from './browser-mocks.ts';
import { ALL_TOPICS, type Device, LOADED_BELOW, PAGE } from './device.ts';
import { isCounted, isGone, type Message, NO_TOPIC, type Place, type World } from './world.ts';

interface Told {
  unread: number;
  mark: number;
}

const tellAll = (messages: Message[]) =>
  messages.length > 6
    ? `${messages.slice(0, 5).map(tellOne).join(', ')} and ${messages.length - 5} more`
    : messages.map(tellOne).join(', ');
const tellOne = ({ number, sequence }: Message) => `№${number} (sequence ${sequence})`;

async function askServer(world: World, { chatId, post }: Place): Promise<Told> {
  const ask = <Answer>(path: string) =>
    world.ask<Answer>(world.reader, 'GET', `/conversations/${chatId}${path}`);
  const [{ conversation }, { cursors }] = await Promise.all([
    ask<{ conversation: { unreadCount: number } }>(''),
    ask<{ cursors: { userId: string; lastReadSeq: string | null }[] }>('/read-cursors'),
  ]);
  const own = cursors.find(({ userId }) => userId === world.reader.userId);
  const unread = post ? await askAtPost(world, post) : conversation.unreadCount;
  return { unread, mark: Number(own?.lastReadSeq ?? 0) };
}

/**
 * Returns the unread count from the post: a reader who has never opened the comments has no count of their
 * own there.
 */
async function askAtPost(world: World, { id, place }: Message): Promise<number> {
  const { messages } = await world.ask<{ messages: { id: string; discussionUnreadCount: number }[] }>(
    world.reader,
    'GET',
    `/conversations/${place.chatId}/messages?aroundMessageId=${id}&limit=1`,
  );
  return messages.find((message) => message.id === id)!.discussionUnreadCount;
}

/** Returns the messages that count as read although they were never in view. */
function findLost({ messages }: Place, mark: number, devices: Device[]): Message[] {
  const wasGlimpsed = ({ number }: Message) => devices.some(({ glimpsed }) => glimpsed.has(number));
  return messages.filter((one) => isCounted(one) && one.sequence <= mark && !wasGlimpsed(one));
}

/**
 * Throws if a message that no one has seen already counts as read. This has to be checked right away, before
 * the reader looks at it.
 */
export async function checkUnseenIsUnread(world: World, devices: Device[]) {
  for (const place of world.places) {
    const lost = findLost(place, (await askServer(world, place)).mark, devices);
    if (lost.length > 0)
      throw new Error(`${place.name}: counted as read although no one has seen it: ${tellAll(lost)}`);
  }
}

interface Figures {
  /** By chat; null if the list is not in view: a screen below two others is not rendered. */
  rows: Record<string, number | null>;
  badge: number;
  below: number | null;
  /** At the post with comments; null if it is out of view, or if there are too many to display a number. */
  comments: number | null;
  /** By title. */
  topics: Record<string, number>;
}

/** Reads the unread counts that a device displays. */
const readFigures = async (device: Device, places: Place[]): Promise<Figures> => {
  const { badge } = await surroundingsOf(device.page);
  const shown = await device.page.evaluate(
    ({ chats, topic }) => {
      const count = (element: Element | null | undefined) =>
        Number(/\d+$/.exec(element?.getAttribute('aria-label') ?? '')?.[0] ?? 0);
      const isInView = (row: HTMLElement | null) => {
        const { x = 0, y = 0 } = row?.getBoundingClientRect() ?? {};
        return row?.contains(document.elementFromPoint(x + 5, y + 5)) ?? false;
      };
      const rows = chats.map((id) => {
        const row = document.getElementById(`chat-row-${id}`);
        return [id, isInView(row) ? count(row!.querySelector('[aria-label^="Непрочитанных"]')) : null];
      });
      const buttons = [...document.querySelectorAll('[aria-label^="К последнему сообщению"]')];
      const down = buttons.findLast((button) => button.checkVisibility()); // another chat may be below
      const pill = [...document.querySelectorAll('[role=log] [role=button]')]
        .filter((button) => button.checkVisibility())
        .map(({ textContent }) => /\d+ комментари[ейвя]+(\d*)(\+?)/.exec(textContent))
        .findLast(Boolean);
      const strips = [...document.querySelectorAll('[role=tablist]')];
      const strip = strips.findLast((one) => one.checkVisibility() && one.textContent.includes(topic));
      const tabs = [...(strip?.querySelectorAll('[role=tab]') ?? [])];
      return {
        rows: Object.fromEntries(rows),
        below: down ? count(down) : null,
        comments: pill && !pill[2] ? Number(pill[1]) : null,
        topics: Object.fromEntries(
          tabs.map((tab) => [tab.getAttribute('aria-label')!.split(',')[0]!, count(tab)]),
        ),
      };
    },
    { chats: places.map(({ chatId }) => chatId), topic: NO_TOPIC },
  );
  return { badge, ...shown };
};

const leftIn = ({ messages, mark }: Place) =>
  messages.filter((message) => isCounted(message) && message.sequence > mark);

/** Checks that the server counts as read what was seen, and nothing else. */
async function checkServer(world: World, devices: Device[], place: Place): Promise<string[]> {
  const { unread, mark } = await askServer(world, place);
  place.mark = mark;
  const lost = findLost(place, mark, devices);
  const left = leftIn(place);
  const firstUnseen = left.findIndex(({ number }) => !world.seen.has(number));
  const stale = left.slice(0, firstUnseen === -1 ? left.length : firstUnseen);
  return [
    lost.length > 0 && `${place.name}: read though nobody saw it: ${tellAll(lost)}`,
    stale.length > 0 && `${place.name}: seen and still unread: ${tellAll(stale)}`,
    unread !== left.length && `${place.name}: the server counts ${unread} where ${left.length} are left`,
  ].filter((fault) => fault !== false);
}

/** Checks that a device displays the correct unread counts. */
async function checkDevice(world: World, device: Device, badgeCount: number): Promise<string[]> {
  const faults: string[] = [];
  const { rows, badge, below, comments, topics } = await readFigures(device, world.places);
  const isUnseen = ({ number }: Message) => !device.glimpsed.has(number);
  /** A count may leave out messages after the mark that were seen on this device. */
  const compare = (where: string, figure: number | null, most: number, least: number) => {
    if (figure === null || (figure >= least && figure <= most)) return;
    const expected = least === most ? most : `${least} to ${most}`;
    faults.push(`${where} of the ${device.name} tells ${figure} in place of ${expected}`);
  };

  compare('the badge', badge, badgeCount, badgeCount);
  for (const place of world.places) {
    const left = leftIn(place);
    // For a reader who has never read any comments, the post only shows their total.
    const atPost = place.mark > 0 ? comments : null;
    const figure = place.post ? atPost : rows[place.chatId]!;
    compare(
      `${place.name}: the ${place.post ? 'post' : 'list'}`,
      figure,
      left.length,
      left.filter(isUnseen).length,
    );
  }
  const { place } = device;
  if (!place) return faults;

  const inView = await device.inView();
  if (inView.length === 0 && device.messages.some((message) => !isGone(message))) {
    faults.push(`${place.name}: the ${device.name} shows none of its messages`);
  }
  const left = leftIn(place);
  const lowest = Math.max(0, ...inView.map(({ sequence }) => sequence));
  const onShow = left.filter((message) => device.messages.includes(message));
  const further = onShow.filter((message) => message.sequence > lowest && isUnseen(message));
  // Topics only count the messages that are loaded: the newest ones if no button leads down to them.
  const areAllLoaded = place.messages.length <= PAGE;
  const isCountedWhole = device.topic === ALL_TOPICS || areAllLoaded;
  compare(`${place.name}: the button down`, below, onShow.length, isCountedWhole ? further.length : 0);
  if (below === null && further.length > 0) {
    faults.push(`${place.name}: no button of the ${device.name} leads down to ${tellAll(further)}`);
  }
  const isWhole = below === null || (areAllLoaded && left.length <= LOADED_BELOW);
  const loaded = isWhole ? place.messages.slice(-PAGE / 2).filter(isUnseen) : [];
  for (const [topic, figure] of Object.entries(topics)) {
    const inTopic = left.filter((message) => [ALL_TOPICS, message.topic].includes(topic));
    const least = inTopic.filter((message) => loaded.includes(message)).length;
    compare(`${place.name}: the tab «${topic}»`, figure, inTopic.length, least);
  }
  return faults;
}

/**
 * Returns everything that is wrong, in words. Only glimpsed messages may count as read, seen ones must, and
 * every count has to match what is left.
 */
export async function findFaults(world: World, devices: Device[]): Promise<string[]> {
  const faults: string[] = [];
  for (const place of world.places) faults.push(...(await checkServer(world, devices, place)));
  if (faults.length > 0) return faults;
  const { badgeCount } = await world.ask<{ badgeCount: number }>(world.reader, 'GET', '/me/unread-counts');
  for (const device of devices) faults.push(...(await checkDevice(world, device, badgeCount)));
  return faults;
}
