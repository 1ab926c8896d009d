import { until } from '../device.ts';
import { numbered } from '../visibility-tracker.ts';
import { goToNewest } from './inside.ts';
import { isInChat, pause, type Step, topicHere } from './step.ts';

/** Messages that arrive behind a full-screen photo are not seen. */
export const PICTURES: Step[] = [
  {
    weight: 1,
    isPossible: isInChat,
    async take(moment) {
      const { world, device, chance, tell } = moment;
      await goToNewest(moment);
      const place = device.place!;
      const topic = topicHere(moment);
      const [photo] = await world.write(place, 1, { topic, photo: true });
      const text = numbered(photo!.number);
      const count = chance.pick([3, 30]);
      tell(`opens the photo ${text}, if it is in view; ${count} come behind it, and he closes it`);
      const isHere = async () => (await device.inView()).includes(photo!);
      if (!(await until(isHere, 1000))) return;
      const row = device.log.locator('[data-entry]').filter({ hasText: text });
      const viewer = device.page.getByRole('dialog', { name: 'Просмотр фото' });
      await device.pressUntil(row.getByRole('button', { name: 'Фото', exact: true }), () =>
        until(() => viewer.isVisible(), 1000),
      );
      await world.write(place, count, { topic });
      await pause(700); // longer than a visible message needs to count
      await device.pressUntil(viewer.getByRole('button', { name: 'Назад' }), () =>
        until(async () => !(await viewer.isVisible()), 1000),
      );
    },
  },
];
