import { randomUUID } from 'node:crypto';
import { goTo } from '../../people.ts';
import { setForeground } from '../browser-mocks.ts';
import { givePin } from './lock.ts';
import { isInChat, isInList, pause, type Step, writeHere } from './step.ts';

const APP = 'Эхо';

/** Interruptions between the reader and the chat. */
export const AROUND: Step[] = [
  {
    weight: 2,
    async take(moment) {
      moment.tell('leaves the page for another one, 3 come in the open chat, and he comes back');
      await setForeground(moment.device.page, false);
      await writeHere(moment);
      await setForeground(moment.device.page, true);
    },
  },
  {
    weight: 1,
    async take({ device, tell }) {
      tell('loads the page anew');
      await device.page.reload();
      device.below = null;
      if (device.locks > 0) await givePin(device);
      if (!device.isPhone) device.place = null;
      if (!(await device.shows(device.place, 15_000)))
        throw new Error('the page did not come back after reloading');
    },
  },
  {
    weight: 1,
    isPossible: isInList,
    async take({ device, tell }) {
      tell('opens a mini app and puts it aside');
      await goTo(device.page, '/miniapp/echo_demo_bot');
      const begin = device.page.getByRole('button', { name: 'Начать' });
      const sheet = device.page.getByRole('dialog', { name: APP });
      await begin.or(sheet).first().waitFor();
      if (await begin.isVisible()) await device.press(begin);
      await device.press(sheet.getByRole('button', { name: 'Свернуть' }).last());
    },
  },
  {
    weight: 2,
    isPossible: isInChat,
    async take(moment) {
      const { device, tell } = moment;
      tell('brings the mini app back, if there is one; 3 come in the chat below it, and he puts it aside');
      const bar = device.button('Развернуть мини-приложение');
      if (!(await device.pressIfThere(bar))) return;
      const aside = device.page
        .getByRole('dialog', { name: APP })
        .getByRole('button', { name: 'Свернуть' })
        .last();
      await aside.waitFor();
      await pause(500);
      await writeHere(moment);
      await device.press(aside);
    },
  },
  {
    weight: 1,
    async take(moment) {
      const { world, devices, tell } = moment;
      tell('somebody calls; 3 come in the open chat, and he gives up');
      const [place] = world.places;
      const caller = place!.writers[0]!;
      const callId = randomUUID();
      await world.tell('call.incoming', {
        call: {
          ...{
            id: callId,
            conversationId: place!.chatId,
            callerId: caller.userId,
            calleeId: world.reader.userId,
          },
          ...{ media: 'AUDIO', transport: 'P2P', status: 'RINGING', endReason: null, durationSeconds: null },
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
      await writeHere(moment);
      await world.tell('call.ended', { callId, reason: 'CANCELLED' });
      await pause(700);
      // A device that was offline has not received the event.
      for (const { page } of devices)
        await page
          .getByRole('button', { name: 'Отклонить' })
          .dispatchEvent('click', {}, { timeout: 100 })
          .catch(() => {});
    },
  },
  {
    weight: 2,
    async take(moment) {
      const { device, tell } = moment;
      tell('loses the line; 3 come in the open chat, and the line comes back');
      await device.page.context().setOffline(true);
      await writeHere(moment);
      await device.page.context().setOffline(false);
    },
  },
  {
    weight: 1,
    async take({ world, tell }) {
      tell('the channel of both devices breaks');
      await world.disconnectUser();
    },
  },
];
