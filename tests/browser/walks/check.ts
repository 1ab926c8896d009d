import type { Device } from './device.ts';
import { surroundingsOf } from './stand-ins.ts';
import { isCounted, isGone, type Message, type Place, type World } from './world.ts';

interface Told {
  unread: number;
  mark: number;
}

const tellAll = (messages: Message[]) =>
  messages.length > 6
    ? `${messages.slice(0, 5).map(tellOne).join(', ')} and ${messages.length - 5} more`
    : messages.map(tellOne).join(', ');
const tellOne = ({ number, sequence }: Message) => `№${number} (sequence ${sequence})`;

async function askServer(world: World, { chatId }: Place): Promise<Told> {
  const ask = <Answer>(path: string) =>
    world.ask<Answer>(world.reader, 'GET', `/conversations/${chatId}${path}`);
  const [{ conversation }, { cursors }] = await Promise.all([
    ask<{ conversation: { unreadCount: number } }>(''),
    ask<{ cursors: { userId: string; lastReadSeq: string | null }[] }>('/read-cursors'),
  ]);
  const own = cursors.find(({ userId }) => userId === world.reader.userId);
  return { unread: conversation.unreadCount, mark: Number(own?.lastReadSeq ?? 0) };
}

interface Figures {
  /** By chat; null where the list is not in view: below two others a screen is no longer drawn. */
  rows: Record<string, number | null>;
  badge: number;
  below: number | null;
}

/** What one reads there. */
const readFigures = async (device: Device, places: Place[]): Promise<Figures> => {
  const { badge } = await surroundingsOf(device.page);
  const shown = await device.page.evaluate(
    (chats) => {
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
      const down = buttons.findLast((button) => button.checkVisibility()); // another chat may lie below
      return { rows: Object.fromEntries(rows), below: down ? count(down) : null };
    },
    places.map(({ chatId }) => chatId),
  );
  return { badge, ...shown };
};

/** What is wrong with what counts as read, in words. */
export async function findFaults(world: World, devices: Device[]): Promise<string[]> {
  const faults: string[] = [];
  const told = new Map<Place, Told>();
  for (const place of world.places) {
    const { unread, mark } = await askServer(world, place);
    told.set(place, { unread, mark });
    place.mark = mark;
    const counted = place.messages.filter(isCounted);
    const wasGlimpsed = (message: Message) => devices.some(({ glimpsed }) => glimpsed.has(message.number));

    const lost = counted.filter((message) => message.sequence <= mark && !wasGlimpsed(message));
    if (lost.length > 0) faults.push(`${place.name}: read though nobody saw it: ${tellAll(lost)}`);
    const left = counted.filter(({ sequence }) => sequence > mark);
    const firstUnseen = left.findIndex(({ number }) => !world.seen.has(number));
    const stale = left.slice(0, firstUnseen === -1 ? left.length : firstUnseen);
    if (stale.length > 0) faults.push(`${place.name}: seen and still unread: ${tellAll(stale)}`);
    if (unread !== left.length) {
      faults.push(`${place.name}: the server counts ${unread} where ${left.length} are left`);
    }
    if (faults.length > 0) continue;

    for (const device of devices) {
      const { rows } = await readFigures(device, [place]);
      const row = rows[place.chatId] ?? null;
      const seenAhead = left.filter((message) => device.glimpsed.has(message.number)).length;
      if (row !== null && (row > unread || row < unread - seenAhead)) {
        faults.push(`${place.name}: the list of the ${device.name} tells ${row} where ${unread} are left`);
      }
    }
  }
  if (faults.length > 0) return faults;

  const { badgeCount } = await world.ask<{ badgeCount: number }>(world.reader, 'GET', '/me/unread-counts');
  for (const device of devices) {
    const { badge, below } = await readFigures(device, []);
    if (badge !== badgeCount) {
      faults.push(`the badge of the ${device.name} tells ${badge} where ${badgeCount} are left`);
    }
    if (!device.place) continue;
    const inView = await device.inView();
    if (inView.length === 0 && device.messages.some((message) => !isGone(message))) {
      faults.push(`${device.place.name}: the ${device.name} shows none of its messages`);
    }
    if (below === null) continue;
    const { mark } = told.get(device.place)!;
    const left = device.messages.filter((message) => isCounted(message) && message.sequence > mark);
    const most = left.length;
    const lowest = Math.max(0, ...inView.map(({ sequence }) => sequence));
    const least = left.filter(
      (message) => message.sequence > lowest && !device.glimpsed.has(message.number),
    ).length;
    if (below < least || below > most) {
      const expected = least === most ? most : `${least} to ${most}`;
      faults.push(
        `${device.place.name}: the button down of the ${device.name} tells ${below} in place of ${expected}`,
      );
    }
  }
  return faults;
}
