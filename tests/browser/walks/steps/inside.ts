import { ALL_TOPICS, until } from '../device.ts';
import { checkUnreadDivider, unreadIn } from '../unread-divider.ts';
import { numbered } from '../visibility-tracker.ts';
import { NO_TOPIC, TOPICS } from '../world.ts';
import { isInChat, type Moment, type Step } from './step.ts';

/** Flings on a phone if the distance is long. */
async function scroll({ device }: Moment, distance: number) {
  if (device.isPhone) {
    const [from, to] = distance > 0 ? [600, 250] : [250, 600];
    const manner = Math.abs(distance) > 1000 ? { steps: 4, stepMs: 8 } : { steps: 8, restMs: 60 };
    await device.swipe({ x: 120, y: from }, { x: 120, y: to }, manner);
  } else {
    await device.log.hover();
    await device.page.mouse.wheel(0, distance);
  }
}

export async function goToNewest({ device, tell }: Moment) {
  tell('presses the button to the newest message, if there is one');
  const { messages } = device;
  if (!(await device.pressIfThere(device.button(/^К последнему сообщению/)))) return;
  device.readAll(messages);
  await until(async () => (await device.inView()).includes(messages.at(-1)!), 5000);
}

/** What the reader does in a chat, and on the way in and out. */
export const INSIDE: Step[] = [
  {
    weight: 5,
    isPossible: ({ device }) => !device.isPhone || device.place === null,
    async take({ world, device, devices, chance, tell }) {
      const place = chance.pick(world.chats.filter((other) => other !== device.place));
      tell(`opens the ${place.name}`);
      const unread = unreadIn(place, devices);
      await device.openFromList(place);
      await checkUnreadDivider(device, devices, unread);
    },
  },
  {
    weight: 2,
    isPossible: isInChat,
    async take({ device, tell }) {
      tell('leaves the chat');
      await device.leave();
    },
  },
  {
    weight: 6,
    isPossible: isInChat,
    async take(moment) {
      const distance = moment.chance.pick([300, 300, 600, 600, 2500, -300, -2500]);
      moment.tell(`scrolls by ${distance}`);
      await scroll(moment, distance);
    },
  },
  {
    weight: 1,
    isPossible: (moment) => isInChat(moment) && !moment.device.isPhone,
    async take({ device, chance, tell }) {
      const key = chance.pick(['End', 'Home', 'PageDown', 'PageUp']);
      tell(`presses ${key}`);
      await device.log.focus();
      await device.page.keyboard.press(key);
    },
  },
  {
    weight: 2,
    isPossible: isInChat,
    take: goToNewest,
  },
  {
    weight: 3,
    isPossible: ({ device }) => Object.keys(device.place?.topicIds ?? {}).length > 0,
    async take({ device, chance, tell }) {
      const topic = chance.pick([ALL_TOPICS, NO_TOPIC, ...TOPICS]);
      tell(`goes to the topic «${topic}»`);
      await device.press(device.page.getByRole('tab', { name: new RegExp(`^${topic}`) }));
    },
  },
  {
    weight: 1,
    isPossible: (moment) => isInChat(moment) && moment.device.place!.name !== 'channel',
    async take({ world, device, tell }) {
      const { messages, topic } = device;
      const place = device.place!;
      const number = world.nextNumber();
      tell(`writes ${numbered(number)}`);
      const field = device.page.getByRole('textbox', { name: /^(Сообщение$|Написать в )/ }).last();
      await field.pressSequentially(numbered(number));
      device.readAll(messages);
      await device.press(device.button('Отправить'));
      if (!(await until(() => world.findOwn(place, number, topic === ALL_TOPICS ? NO_TOPIC : topic), 5000)))
        throw new Error('the message never arrived on the server');
    },
  },
  {
    weight: 1,
    isPossible: ({ device }) => !device.isPhone,
    async take({ world, device, chance, tell }) {
      const place = chance.pick(world.chats);
      tell(`marks the ${place.name} as read in the list`);
      const told = /№(\d+)\./.exec((await device.row(place).textContent()) ?? '');
      await device.row(place).click({ button: 'right' });
      const items = device.page.getByRole('menuitem');
      await items.first().waitFor();
      const { messages } = place;
      if (await device.pressIfThere(items.filter({ hasText: 'Отметить прочитанным' })))
        device.readAll(messages, Number(told?.[1] ?? 0)); // messages sent while the device was offline may still be on their way
      else await device.page.keyboard.press('Escape');
    },
  },
];
