import { randomUUID } from 'node:crypto';
import { goTo } from '../../people.ts';
import { setForeground } from '../browser-mocks.ts';
import { enterPin } from './lock.ts';
import { isInChat, isInList, pause, type Step, writeToOpenChat } from './step.ts';

const MINI_APP_NAME = 'Эхо';

/** Interruptions during which messages arrive that the reader cannot see. */
export const INTERRUPTIONS: Step[] = [
  {
    weight: 2,
    async run(context) {
      context.log('switches to another page, 3 messages arrive in the open chat, then returns');
      await setForeground(context.device.page, false);
      await writeToOpenChat(context);
      await setForeground(context.device.page, true);
    },
  },
  {
    weight: 1,
    async run({ device, log }) {
      log('reloads the page');
      await device.page.reload();
      device.parentPost = null;
      if (device.lockCount > 0) await enterPin(device);
      if (!device.isPhone) device.chat = null; // a wide window reopens with only the list
      if (!(await device.waitUntilShown(device.chat, 15_000)))
        throw new Error('the page did not come back after reloading');
    },
  },
  {
    weight: 1,
    isPossible: isInList,
    async run({ device, log }) {
      log('opens a mini app and minimizes it');
      await goTo(device.page, '/miniapp/echo_demo_bot');
      const startButton = device.page.getByRole('button', { name: 'Начать' });
      const sheet = device.page.getByRole('dialog', { name: MINI_APP_NAME });
      await startButton.or(sheet).first().waitFor();
      if (await startButton.isVisible()) await device.click(startButton);
      await device.click(sheet.getByRole('button', { name: 'Свернуть' }).last());
    },
  },
  {
    weight: 2,
    isPossible: isInChat,
    async run(context) {
      const { device, log } = context;
      log('restores the mini app, if there is one; 3 messages arrive in the chat below, then minimizes it');
      const bar = device.button('Развернуть мини-приложение');
      if (!(await device.clickIfVisible(bar))) return;
      const minimizeButton = device.page
        .getByRole('dialog', { name: MINI_APP_NAME })
        .getByRole('button', { name: 'Свернуть' })
        .last();
      await minimizeButton.waitFor();
      await pause(500);
      await writeToOpenChat(context);
      await device.click(minimizeButton);
    },
  },
  {
    weight: 1,
    async run(context) {
      const { world, devices, log } = context;
      log('an incoming call; 3 messages arrive in the open chat, then the caller cancels');
      const [chat] = world.chats;
      const caller = chat!.writers[0]!;
      const callId = randomUUID();
      await world.sendEvent('call.incoming', {
        call: {
          id: callId,
          conversationId: chat!.chatId,
          callerId: caller.userId,
          calleeId: world.reader.userId,
          media: 'AUDIO',
          transport: 'P2P',
          status: 'RINGING',
          endReason: null,
          durationSeconds: null,
          createdAt: new Date().toISOString(),
        },
        caller: {
          id: caller.userId,
          displayName: caller.displayName,
          username: caller.username,
          avatarUrl: null,
        },
        expiresAt: new Date(Date.now() + 30_000).toISOString(),
      });
      await pause(500);
      await writeToOpenChat(context);
      await world.sendEvent('call.ended', { callId, reason: 'CANCELLED' });
      await pause(700);
      // A device that was offline has missed the end of the call, and still rings.
      for (const { page } of devices)
        await page
          .getByRole('button', { name: 'Отклонить' })
          .dispatchEvent('click', {}, { timeout: 100 })
          .catch(() => {});
    },
  },
  {
    weight: 2,
    async run(context) {
      const { device, log } = context;
      log('goes offline; 3 messages arrive in the open chat, then back online');
      await device.page.context().setOffline(true);
      await writeToOpenChat(context);
      await device.page.context().setOffline(false);
    },
  },
  {
    weight: 1,
    async run({ world, log }) {
      log('both devices are disconnected');
      await world.disconnectUser();
    },
  },
];
