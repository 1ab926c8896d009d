import { numbered } from '../visibility-tracker.ts';
import { isInChat, MESSAGES, type Moment, pause, type Step } from './step.ts';
import { checkArrival, pickMessage, pinUp } from './ways.ts';

const HANG_MS = 2000;

/**
 * Lets requests for messages hang and then fail. What the reader has seen of a chat that waits for them is
 * unknown.
 */
async function inSilence({ device, chance }: Moment, act: () => Promise<unknown>) {
  const isRefused = chance.next() < 0.5;
  await device.page.route(MESSAGES, async (route) => {
    await pause(HANG_MS);
    await (isRefused ? route.fulfill({ status: 503 }) : route.abort()).catch(() => {}); // the page may be closed
  });
  await act();
  await pause(HANG_MS);
  await device.page.unroute(MESSAGES);
  await device.lookAnew();
}

/** Responses that never arrive. */
export const SILENCE: Step[] = [
  {
    weight: 1,
    isPossible: ({ device }) => !device.isPhone || device.place === null,
    async take(moment) {
      const { world, device, chance, tell } = moment;
      const place = chance.pick(world.chats.filter((other) => other !== device.place));
      tell(`opens the ${place.name}, and no answer comes`);
      await inSilence(moment, () => device.openFromList(place));
    },
  },
  {
    weight: 1,
    isPossible: isInChat,
    async take(moment) {
      const { device, tell } = moment;
      const target = pickMessage(moment, device.place!.messages);
      tell(`${numbered(target.number)} is pinned; he presses the pin, no answer comes, and he presses again`);
      const pin = await pinUp(moment, target);
      await inSilence(moment, () => device.press(pin));
      checkArrival(await device.travel([target], () => device.press(pin)), target);
    },
  },
];
