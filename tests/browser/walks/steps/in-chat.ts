import { ALL_TOPICS, waitUntil } from '../device.ts';
import { checkUnreadDivider, findUnread } from '../unread-divider.ts';
import { formatNumber } from '../visibility-tracker.ts';
import { NO_TOPIC, TOPICS } from '../world.ts';
import { isInChat, type Step, type StepContext } from './step.ts';

/** On a phone, a long distance is a fling, whose momentum scrolls on. */
async function scroll({ device }: StepContext, distance: number) {
  if (device.isPhone) {
    const [fromY, toY] = distance > 0 ? [600, 250] : [250, 600];
    const isFling = Math.abs(distance) > 1000;
    const options = isFling ? { steps: 4, stepMs: 8 } : { steps: 8, restMs: 60 };
    await device.swipe({ x: 120, y: fromY }, { x: 120, y: toY }, options);
  } else {
    await device.log.hover();
    await device.page.mouse.wheel(0, distance);
  }
}

export async function goToNewest({ device, log }: StepContext) {
  log('clicks the button to the newest message, if there is one');
  const { messages } = device;
  if (!(await device.clickIfVisible(device.button(/^К последнему сообщению/)))) return;
  device.markAllRead(messages);
  await waitUntil(async () => (await device.listInView()).includes(messages.at(-1)!), 5000);
}

/** What the reader does in a chat, including opening and leaving it. */
export const IN_CHAT: Step[] = [
  {
    weight: 5,
    isPossible: ({ device }) => !device.isPhone || device.chat === null,
    async run({ world, device, devices, random, log }) {
      const chat = random.pick(world.listedChats.filter((other) => other !== device.chat));
      log(`opens the ${chat.name}`);
      const unread = findUnread(chat, devices);
      await device.openFromList(chat);
      await checkUnreadDivider(device, devices, unread);
    },
  },
  {
    weight: 2,
    isPossible: isInChat,
    async run({ device, log }) {
      log('leaves the chat');
      await device.leave();
    },
  },
  {
    weight: 6,
    isPossible: isInChat,
    async run(context) {
      const distance = context.random.pick([300, 300, 600, 600, 2500, -300, -2500]);
      context.log(`scrolls by ${distance}`);
      await scroll(context, distance);
    },
  },
  {
    weight: 1,
    isPossible: (context) => isInChat(context) && !context.device.isPhone,
    async run({ device, random, log }) {
      const key = random.pick(['End', 'Home', 'PageDown', 'PageUp']);
      log(`presses ${key}`);
      await device.log.focus();
      await device.page.keyboard.press(key);
    },
  },
  {
    weight: 2,
    isPossible: isInChat,
    run: goToNewest,
  },
  {
    weight: 3,
    isPossible: ({ device }) => Object.keys(device.chat?.topicIds ?? {}).length > 0,
    async run({ device, random, log }) {
      const topic = random.pick([ALL_TOPICS, NO_TOPIC, ...TOPICS]);
      log(`goes to the topic «${topic}»`);
      await device.click(device.page.getByRole('tab', { name: new RegExp(`^${topic}`) }));
    },
  },
  {
    weight: 1,
    isPossible: (context) => isInChat(context) && context.device.chat!.name !== 'channel',
    async run({ world, device, log }) {
      const { messages, topic } = device;
      const chat = device.chat!;
      const number = world.nextNumber();
      log(`writes ${formatNumber(number)}`);
      const field = device.page.getByRole('textbox', { name: /^(Сообщение$|Написать в )/ }).last();
      await field.pressSequentially(formatNumber(number));
      device.markAllRead(messages);
      await device.click(device.button('Отправить'));
      const sentTopic = topic === ALL_TOPICS ? NO_TOPIC : topic;
      const hasArrived = await waitUntil(() => world.recordOwnMessage(chat, number, sentTopic), 5000);
      if (!hasArrived) throw new Error('the message never arrived on the server');
    },
  },
  {
    weight: 1,
    isPossible: ({ device }) => !device.isPhone,
    async run({ world, device, random, log }) {
      const chat = random.pick(world.listedChats);
      log(`marks the ${chat.name} as read in the list`);
      const newestInList = /№(\d+)\./.exec((await device.row(chat).textContent()) ?? '');
      await device.row(chat).click({ button: 'right' });
      const items = device.page.getByRole('menuitem');
      await items.first().waitFor();
      const { messages } = chat;
      if (await device.clickIfVisible(items.filter({ hasText: 'Отметить прочитанным' }))) {
        // Messages sent while the device was offline may still be on their way.
        device.markAllRead(messages, Number(newestInList?.[1] ?? 0));
      } else {
        await device.page.keyboard.press('Escape');
      }
    },
  },
];
