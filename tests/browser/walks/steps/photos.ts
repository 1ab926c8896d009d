import { waitUntil } from '../device.ts';
import { formatNumber } from '../visibility-tracker.ts';
import { goToNewest } from './in-chat.ts';
import { getWritableTopic, isInChat, pause, type Step } from './step.ts';

/** Messages that arrive behind a full-screen photo are not seen. */
export const PHOTOS: Step[] = [
  {
    weight: 1,
    isPossible: isInChat,
    async run(context) {
      const { world, device, random, log } = context;
      await goToNewest(context);
      const chat = device.chat!;
      const topic = getWritableTopic(context);
      const [photo] = await world.write(chat, 1, { topic, photo: true });
      const text = formatNumber(photo!.number);
      const count = random.pick([3, 30]);
      log(`opens the photo ${text}, if it is in view; ${count} messages arrive behind it, then closes it`);
      const isPhotoInView = async () => (await device.listInView()).includes(photo!);
      if (!(await waitUntil(isPhotoInView, 1000))) return;
      const row = device.log.locator('[data-entry]').filter({ hasText: text });
      const viewer = device.page.getByRole('dialog', { name: 'Просмотр фото' });
      await device.clickUntil(row.getByRole('button', { name: 'Фото', exact: true }), () =>
        waitUntil(() => viewer.isVisible(), 1000),
      );
      await world.write(chat, count, { topic });
      await pause(700); // longer than a visible message needs to count
      await device.clickUntil(viewer.getByRole('button', { name: 'Назад' }), () =>
        waitUntil(async () => !(await viewer.isVisible()), 1000),
      );
    },
  },
];
