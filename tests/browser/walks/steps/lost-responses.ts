import { formatNumber } from '../visibility-tracker.ts';
import { expectArrival, pickMessage, pinMessage } from './navigation.ts';
import { isInChat, MESSAGE_REQUESTS, pause, type Step, type StepContext } from './step.ts';

const HANGING_MS = 2000;

/** Lets requests for messages hang and then fail. What the reader sees meanwhile need not count as read. */
async function runWithoutResponses({ device, random }: StepContext, action: () => Promise<unknown>) {
  const isRejected = random.next() < 0.5;
  await device.page.route(MESSAGE_REQUESTS, async (route) => {
    await pause(HANGING_MS);
    // The page may be closed.
    await (isRejected ? route.fulfill({ status: 503 }) : route.abort()).catch(() => {});
  });
  await action();
  await pause(HANGING_MS);
  await device.page.unroute(MESSAGE_REQUESTS);
  await device.restartTracking();
}

/** Opening chats and messages while responses are lost. */
export const LOST_RESPONSES: Step[] = [
  {
    weight: 1,
    isPossible: ({ device }) => !device.isPhone || device.chat === null,
    async run(context) {
      const { world, device, random, log } = context;
      const chat = random.pick(world.listedChats.filter((other) => other !== device.chat));
      log(`opens the ${chat.name}, and gets no response`);
      await runWithoutResponses(context, () => device.openFromList(chat));
    },
  },
  {
    weight: 1,
    isPossible: isInChat,
    async run(context) {
      const { device, log } = context;
      const target = pickMessage(context, device.chat!.messages);
      log(`${formatNumber(target.number)} is pinned; clicks the pin, gets no response, and clicks again`);
      const pin = await pinMessage(context, target);
      await runWithoutResponses(context, () => device.click(pin));
      expectArrival(await device.navigate([target], () => device.click(pin)), target);
    },
  },
];
