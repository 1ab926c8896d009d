import { atRest } from '../../people.ts';
import { setForeground, surroundingsOf } from '../browser-mocks.ts';
import { until } from '../device.ts';
import { numbered } from '../visibility-tracker.ts';
import type { Message } from '../world.ts';
import { isGone } from '../world.ts';
import { goToNewest } from './inside.ts';
import { isInChat, MESSAGES, type Moment, pause, pickTopic, type Step, topicHere } from './step.ts';

/** A device has this many messages of each chat before it opens it. */
const AT_HAND = 10;
/** A search finds this many messages before it has to page through the history. */
const NEAR = 60;

/** Another click on the same element within this time counts as a double click. */
const SECOND_TAP_MS = 800;

/** Sometimes what the reader has clicked loads slowly, and more messages arrive where they still are. */
async function onSlowLine({ world, device, chance, tell }: Moment, go: () => Promise<void>) {
  const isSlow = chance.next() < 0.5;
  if (!isSlow) return go();
  const before = device.place;
  tell(`… on a slow line${before ? `, and 2 come in the ${before.name} meanwhile` : ''}`);
  await device.page.route(MESSAGES, async (route) => {
    await pause(1500);
    await route.continue().catch(() => {}); // the page may be closed
  });
  device.meanwhile = before && (() => world.write(before, 2));
  await go();
  device.meanwhile = null;
  await pause(1500); // the displayed messages may still be replaced
  await device.page.unroute(MESSAGES);
  await device.lookAnew();
}

export function pickMessage({ chance }: Moment, messages: Message[]) {
  const standing = messages.filter((message) => !isGone(message) && !message.isOwn);
  return chance.pick(standing);
}

export function checkArrival(hasArrived: boolean, { number }: Message) {
  if (!hasArrived) throw new Error(`${numbered(number)} was never scrolled into view`);
}

/** Pins a message, and returns the button that leads to it. */
export async function pinUp({ world, device }: Moment, target: Message) {
  await world.pin(target);
  const pin = device.button(/Закреплённое сообщение/).filter({ hasText: numbered(target.number) });
  await pin.waitFor();
  return pin;
}

export async function goByPin(moment: Moment, target: Message) {
  const { device, tell } = moment;
  tell(`${numbered(target.number)} is pinned, and he presses the pin`);
  const pin = await pinUp(moment, target);
  await onSlowLine(moment, async () => {
    checkArrival(await device.travel([target], () => device.press(pin)), target);
  });
}

/** The ways to a message, each of which leads away from the current view. */
export const WAYS: Step[] = [
  {
    weight: 3,
    async take(moment) {
      const { world, device, chance, tell } = moment;
      const place = chance.pick(world.chats);
      const here = device.place ?? chance.pick(world.places);
      const topic = pickTopic(moment, place);
      if (device.place && chance.next() < 0.5) await goToNewest(moment);
      tell(
        `leaves the page; 3 come in the ${here.name}, 2 in the ${place.name}, whose notification he presses`,
      );
      await setForeground(device.page, false);
      await world.write(here, 3, { chance });
      const written = await world.write(place, 2, { topic, chance });
      const text = numbered(written[0]!.number);
      const isTold = async () =>
        (await surroundingsOf(device.page)).notifications.some((shown) => shown.includes(text));
      if (!(await until(isTold, 5000))) {
        tell('… nothing tells of them, and he comes back'); // the channel may have closed at that moment
        await setForeground(device.page, true);
        return;
      }
      await pause(SECOND_TAP_MS);
      await onSlowLine(moment, async () => {
        const { place: before, below } = device;
        const isElsewhere = place !== before;
        device.enter(place);
        let isThere = true; // it disappears once they are read on the other device
        const press = async () => {
          isThere = await setForeground(device.page, true, text);
        };
        const hasArrived = isElsewhere ? await device.travel(place.messages, press) : await press();
        if (!isThere) Object.assign(device, { place: before, below });
        else if (hasArrived === false) checkArrival(false, written[0]!);
      });
    },
  },
  {
    weight: 2,
    isPossible: ({ device }) => !device.isPhone || device.place === null,
    async take(moment) {
      const { world, device, chance, tell } = moment;
      const place = chance.pick(world.chats);
      const target = pickMessage(moment, place.messages.slice(-AT_HAND));
      const text = numbered(target.number);
      tell(`searches all chats for ${text}, which is in the ${place.name}`);
      await device.listSearch.fill(text);
      const found = device.row(place).filter({ hasText: text }).last();
      if (!(await until(() => found.isVisible(), 5000))) {
        tell('… which finds nothing');
        await device.endListSearch();
        return;
      }
      await atRest(() => found.boundingBox()); // rows may still be added above it
      await onSlowLine(moment, async () => {
        device.enter(place);
        checkArrival(await device.travel([target], () => device.press(found)), target);
      });
      if (!device.isPhone) await device.endListSearch();
    },
  },
  {
    weight: 2,
    isPossible: isInChat,
    take: (moment) => goByPin(moment, pickMessage(moment, moment.device.place!.messages)),
  },
  {
    weight: 2,
    isPossible: isInChat,
    async take(moment) {
      const { world, device, tell } = moment;
      const target = pickMessage(moment, device.messages);
      const [answer] = await world.write(device.place!, 1, { topic: topicHere(moment), answers: target });
      tell(
        `${numbered(answer!.number)} answers ${numbered(target.number)}; he presses the quote, if it is in view`,
      );
      const isHere = async () => (await device.inView()).includes(answer!);
      if (!(await until(isHere, 1000))) return;
      const quote = device.log
        .locator('[data-entry]')
        .filter({ hasText: numbered(answer!.number) })
        .getByText(numbered(target.number));
      await onSlowLine(moment, async () => {
        checkArrival(await device.travel([target], () => device.press(quote.first())), target);
      });
    },
  },
  {
    weight: 1,
    isPossible: isInChat,
    async take(moment) {
      const { device, tell } = moment;
      const target = pickMessage(moment, device.place!.messages.slice(-NEAR));
      const text = numbered(target.number);
      tell(`searches the chat for ${text}`);
      await device.press(device.button('Меню чата'));
      await device.press(device.page.getByText('Поиск', { exact: true }).last());
      const field = device.page.getByPlaceholder(/^Поиск по /);
      await onSlowLine(moment, async () => {
        checkArrival(await device.travel([target], () => field.fill(text), { looks: true }), target);
      });
      if (device.isPhone) await device.press(device.button('Закрыть поиск'));
      else await field.press('Escape');
    },
  },
  {
    weight: 1,
    isPossible: ({ device }) => device.place?.name === 'group',
    async take(moment) {
      const { world, device, chance, tell } = moment;
      tell('he is named and 10 more come; he presses the button that leads there, if there is one');
      const [named] = await world.write(device.place!, 1, { topic: topicHere(moment), mentions: true });
      await world.write(device.place!, 10, { topic: topicHere(moment), chance });
      const button = device.button(/^К упоминанию/);
      await pause(700); // it disappears once the message is in view
      if (!(await button.isVisible())) return;
      const mentions = device.place!.messages.filter(({ isNaming }) => isNaming);
      await onSlowLine(moment, async () => {
        let isThere = true;
        const press = () => device.press(button, { timeout: 1000 }).catch(() => (isThere = false));
        const hasArrived = await device.travel(mentions, press);
        if (isThere) checkArrival(hasArrived, named!);
      });
    },
  },
];
