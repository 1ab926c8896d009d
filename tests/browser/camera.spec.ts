import { expect, type Page } from '@playwright/test';
import { openFriends, someSeconds } from './people.ts';
import { test } from './test.ts';
import { finger } from './touch.ts';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

test('the held camera button records a note, which goes on while the camera changes', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  const camera = button(marina, 'Камера');
  await camera.tap({ trial: true }); // the chat has come to rest
  const { x, y, width, height } = (await camera.boundingBox())!;
  await (await finger(marina)).hold({ x: x + width / 2, y: y + height / 2 });
  await expect(marina.getByText(/^0:0[2-9]$/)).toBeVisible();
  await button(marina, 'Сменить камеру').tap();
  await expect(marina.getByText(/^0:(0[4-9]|[12]\d)$/)).toBeVisible();
  await button(marina, 'Отправить').tap();
  await expect(igor.getByRole('button', { name: /видеосообщение/i }).first()).toBeVisible();
  await expect(igor.getByRole('log').getByText(/^0:\d\d$/)).toBeVisible();
});

test('the way back of the browser ends a film only after a yes', async ({ browser }) => {
  const { marina } = await openFriends(browser);
  await button(marina, 'Камера').tap();
  await button(marina, 'Видео').tap();
  await button(marina, 'Начать запись').tap();
  await expect(someSeconds(marina)).toBeVisible();
  const question = marina.getByText('Выйти без сохранения?');
  await marina.goBack();
  await marina.evaluate(() => history.back()); // before the question was seen
  await button(marina, 'Отмена').tap();
  await expect(question).toHaveCount(0);
  await expect(someSeconds(marina)).toBeVisible();
});

/** The microphone that the page hears can be taken away. */
function watchMicrophones() {
  const { mediaDevices } = navigator;
  const open = mediaDevices.getUserMedia.bind(mediaDevices);
  mediaDevices.getUserMedia = async (wish) => {
    const stream = await open(wish);
    for (const track of stream.getAudioTracks()) {
      const take = (event: Event) => {
        event.preventDefault();
        track.stop();
        track.dispatchEvent(new Event('ended')); // browsers say so only where the page did not stop it
      };
      addEventListener('unplugged', take, { once: true });
    }
    return stream;
  };
}

const unplug = (page: Page) =>
  expect
    .poll(() => page.evaluate(() => dispatchEvent(new Event('unplugged', { cancelable: true }))))
    .toBe(false);

test('a film hears another microphone when the headset has gone before it, and ends where one goes', async ({
  browser,
}) => {
  const { marina } = await openFriends(browser, { prepare: watchMicrophones });
  await button(marina, 'Камера').tap();
  await button(marina, 'Видео').tap();
  await unplug(marina);
  await button(marina, 'Начать запись').tap();
  await expect(someSeconds(marina)).toBeVisible();
  await unplug(marina);
  await expect(marina.getByRole('button', { name: /^Убрать video/ })).toBeVisible();
});
