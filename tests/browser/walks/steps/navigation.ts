import { waitUntilStable } from '../../people.ts';
import { readBrowserState, setForeground } from '../browser-mocks.ts';
import { waitUntil } from '../device.ts';
import { formatNumber } from '../visibility-tracker.ts';
import type { Message } from '../world.ts';
import { isExpired } from '../world.ts';
import { goToNewest } from './in-chat.ts';
import {
  getWritableTopic,
  isInChat,
  MESSAGE_REQUESTS,
  pause,
  pickTopic,
  type Step,
  type StepContext,
} from './step.ts';

/** A device has at least this many messages of each chat before the chat is opened. */
const PRELOADED_MESSAGES = 10;
/** A search finds this many messages before it has to page through the history. */
const FIRST_SEARCH_PAGE_SIZE = 60;

/** Another click on the same element within this time counts as a double click. */
const DOUBLE_CLICK_MS = 800;

/** Half of the time, the target loads slowly, and more messages arrive in the current chat. */
async function navigateMaybeSlowly(
  { world, device, random, log }: StepContext,
  navigate: () => Promise<void>,
) {
  const isSlow = random.next() < 0.5;
  if (!isSlow) return navigate();
  const previousChat = device.chat;
  log(
    `… on a slow connection${previousChat ? `, and 2 messages arrive in the ${previousChat.name} meanwhile` : ''}`,
  );
  await device.page.route(MESSAGE_REQUESTS, async (route) => {
    await pause(1500);
    await route.continue().catch(() => {}); // the page may be closed
  });
  device.onNavigationStarted = previousChat && (() => world.write(previousChat, 2));
  await navigate();
  device.onNavigationStarted = null;
  await pause(1500); // the displayed messages may still be replaced
  await device.page.unroute(MESSAGE_REQUESTS);
  await device.restartTracking();
}

export function pickMessage({ random }: StepContext, messages: Message[]) {
  const candidates = messages.filter((message) => !isExpired(message) && !message.isOwn);
  return random.pick(candidates);
}

export function expectArrival(hasArrived: boolean, { number }: Message) {
  if (!hasArrived) throw new Error(`${formatNumber(number)} was never scrolled into view`);
}

/** Pins a message, and returns the button that leads to it. */
export async function pinMessage({ world, device }: StepContext, target: Message) {
  await world.pin(target);
  const pin = device.button(/Закреплённое сообщение/).filter({ hasText: formatNumber(target.number) });
  await pin.waitFor();
  return pin;
}

export async function openPinnedMessage(context: StepContext, target: Message) {
  const { device, log } = context;
  log(`${formatNumber(target.number)} is pinned; clicks the pin`);
  const pin = await pinMessage(context, target);
  await navigateMaybeSlowly(context, async () => {
    expectArrival(await device.navigate([target], () => device.click(pin)), target);
  });
}

/** Everything that leads directly to a message elsewhere. */
export const NAVIGATION: Step[] = [
  {
    weight: 3,
    async run(context) {
      const { world, device, random, log } = context;
      const chat = random.pick(world.listedChats);
      const currentChat = device.chat ?? random.pick(world.chats);
      const topic = pickTopic(context, chat);
      if (device.chat && random.next() < 0.5) await goToNewest(context);
      log(
        `leaves the page; 3 messages arrive in the ${currentChat.name}, 2 in the ${chat.name}, whose notification is clicked`,
      );
      await setForeground(device.page, false);
      await world.write(currentChat, 3, { random });
      const newMessages = await world.write(chat, 2, { topic, random });
      const text = formatNumber(newMessages[0]!.number);
      const hasNotification = async () =>
        (await readBrowserState(device.page)).notifications.some((shown) => shown.includes(text));
      if (!(await waitUntil(hasNotification, 5000))) {
        // The connection may have closed at that moment.
        log('… no notification appears, returns to the page');
        await setForeground(device.page, true);
        return;
      }
      await pause(DOUBLE_CLICK_MS);
      await navigateMaybeSlowly(context, async () => {
        const { chat: previousChat, parentPost } = device;
        const isOtherChat = chat !== previousChat;
        device.setOpenChat(chat);
        let notificationExists = true; // it disappears once its message is read on the other device
        const clickNotification = async () => {
          notificationExists = await setForeground(device.page, true, text);
        };
        let hasArrived = true;
        if (isOtherChat) hasArrived = await device.navigate(chat.messages, clickNotification);
        else await clickNotification();
        if (notificationExists) expectArrival(hasArrived, newMessages[0]!);
        else Object.assign(device, { chat: previousChat, parentPost });
      });
    },
  },
  {
    weight: 2,
    isPossible: ({ device }) => !device.isPhone || device.chat === null,
    async run(context) {
      const { world, device, random, log } = context;
      const chat = random.pick(world.listedChats);
      const target = pickMessage(context, chat.messages.slice(-PRELOADED_MESSAGES));
      const text = formatNumber(target.number);
      log(`searches all chats for ${text}, which is in the ${chat.name}`);
      await device.listSearch.fill(text);
      const resultRow = device.row(chat).filter({ hasText: text }).last();
      if (!(await waitUntil(() => resultRow.isVisible(), 5000))) {
        log('… which finds nothing');
        await device.closeListSearch();
        return;
      }
      await waitUntilStable(() => resultRow.boundingBox()); // rows may still be added above it
      await navigateMaybeSlowly(context, async () => {
        device.setOpenChat(chat);
        expectArrival(await device.navigate([target], () => device.click(resultRow)), target);
      });
      if (!device.isPhone) await device.closeListSearch();
    },
  },
  {
    weight: 2,
    isPossible: isInChat,
    run: (context) => openPinnedMessage(context, pickMessage(context, context.device.chat!.messages)),
  },
  {
    weight: 2,
    isPossible: isInChat,
    async run(context) {
      const { world, device, log } = context;
      const target = pickMessage(context, device.messages);
      const [reply] = await world.write(device.chat!, 1, {
        topic: getWritableTopic(context),
        replyTo: target,
      });
      log(
        `${formatNumber(reply!.number)} replies to ${formatNumber(target.number)}; clicks the quote, if it is in view`,
      );
      const isReplyInView = async () => (await device.listInView()).includes(reply!);
      if (!(await waitUntil(isReplyInView, 1000))) return;
      const quote = device.log
        .locator('[data-entry]')
        .filter({ hasText: formatNumber(reply!.number) })
        .getByText(formatNumber(target.number));
      await navigateMaybeSlowly(context, async () => {
        expectArrival(await device.navigate([target], () => device.click(quote.first())), target);
      });
    },
  },
  {
    weight: 1,
    isPossible: isInChat,
    async run(context) {
      const { device, log } = context;
      const target = pickMessage(context, device.chat!.messages.slice(-FIRST_SEARCH_PAGE_SIZE));
      const text = formatNumber(target.number);
      log(`searches the chat for ${text}`);
      await device.click(device.button('Меню чата'));
      await device.click(device.page.getByText('Поиск', { exact: true }).last());
      const field = device.page.getByPlaceholder(/^Поиск по /);
      await navigateMaybeSlowly(context, async () => {
        expectArrival(
          await device.navigate([target], () => field.fill(text), { canReadMeanwhile: true }),
          target,
        );
      });
      if (device.isPhone) await device.click(device.button('Закрыть поиск'));
      else await field.press('Escape');
    },
  },
  {
    weight: 1,
    isPossible: ({ device }) => device.chat?.name === 'group',
    async run(context) {
      const { world, device, random, log } = context;
      log('a mention and 10 more messages arrive; clicks the button that leads there, if there is one');
      const [mention] = await world.write(device.chat!, 1, {
        topic: getWritableTopic(context),
        mentionsReader: true,
      });
      await world.write(device.chat!, 10, { topic: getWritableTopic(context), random });
      const button = device.button(/^К упоминанию/);
      await pause(700); // it disappears once the message is in view
      if (!(await button.isVisible())) return;
      const mentions = device.chat!.messages.filter(({ mentionsReader }) => mentionsReader);
      await navigateMaybeSlowly(context, async () => {
        let buttonExists = true;
        const clickButton = () =>
          device.click(button, { timeout: 1000 }).catch(() => {
            buttonExists = false;
          });
        const hasArrived = await device.navigate(mentions, clickButton);
        if (buttonExists) expectArrival(hasArrived, mention!);
      });
    },
  },
];
