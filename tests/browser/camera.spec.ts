import { expect, type Page } from '@playwright/test';
import { composer, openFriends, recordingTimer } from './people.ts';
import { test } from './test.ts';
import { createFinger } from './touch.ts';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

test('holding the camera button records a video note, which continues while the camera is switched', async ({
  browser,
}) => {
  const { igor, marina } = await openFriends(browser);
  const camera = button(marina, 'Камера');
  await camera.tap({ trial: true }); // waits until the chat has stopped moving
  const { x, y, width, height } = (await camera.boundingBox())!;
  await (await createFinger(marina)).hold({ x: x + width / 2, y: y + height / 2 });
  await expect(marina.getByText(/^0:0[2-9]$/)).toBeVisible();
  await button(marina, 'Сменить камеру').tap();
  await expect(marina.getByText(/^0:(0[4-9]|[12]\d)$/)).toBeVisible();
  await button(marina, 'Отправить').tap();
  await expect(igor.getByRole('button', { name: /видеосообщение/i }).first()).toBeVisible();
  await expect(igor.getByRole('log').getByText(/^0:\d\d$/)).toBeVisible();
  // Before it is played, a note shows its first frame. The simulated camera records a green scene.
  const readGreen = (video: HTMLVideoElement) => {
    const context = new OffscreenCanvas(1, 1).getContext('2d')!;
    context.drawImage(video, 0, 0, 1, 1);
    return context.getImageData(0, 0, 1, 1).data[1];
  };
  await expect.poll(() => igor.getByRole('log').locator('video').evaluate(readGreen)).toBeGreaterThan(50);
  await button(igor, 'Видеосообщение').dblclick(); // a paused note does not end before the key is pressed
  const closeButton = button(igor, 'Закрыть видеосообщение');
  await expect(closeButton).toBeVisible();
  await igor.keyboard.press('Escape');
  await expect(closeButton).toHaveCount(0);
  await expect(composer(igor)).toBeVisible();
});

test("the browser's back button ends a video recording only after confirmation", async ({ browser }) => {
  const { marina } = await openFriends(browser);
  await button(marina, 'Камера').tap();
  await button(marina, 'Видео').tap();
  await button(marina, 'Начать запись').tap();
  await expect(recordingTimer(marina)).toBeVisible();
  const leavePrompt = marina.getByText('Выйти без сохранения?');
  await marina.goBack();
  await marina.evaluate(() => history.back()); // before the prompt has appeared
  await button(marina, 'Отмена').tap();
  await expect(leavePrompt).toHaveCount(0);
  await expect(recordingTimer(marina)).toBeVisible();
});

test('older versions of Firefox, which do not report video frames, can take photos', async ({ browser }) => {
  const { marina } = await openFriends(browser, {
    prepare: () => void Reflect.deleteProperty(HTMLVideoElement.prototype, 'requestVideoFrameCallback'),
  });
  await button(marina, 'Камера').tap();
  await button(marina, 'Сделать фото').click();
  await expect(button(marina, 'Переснять')).toBeVisible();
});

/** Lets tests unplug the microphone that the page is using. Runs in the page. */
function mockUnplugging() {
  const { mediaDevices } = navigator;
  const getRealStream = mediaDevices.getUserMedia.bind(mediaDevices);
  mediaDevices.getUserMedia = async (constraints) => {
    const stream = await getRealStream(constraints);
    for (const track of stream.getAudioTracks()) {
      const unplugTrack = (event: Event) => {
        event.preventDefault();
        track.stop();
        // Browsers fire this only if the page did not stop the track itself.
        track.dispatchEvent(new Event('ended'));
      };
      addEventListener('unplugged', unplugTrack, { once: true });
    }
    return stream;
  };
}

/** Unplugs the microphone as soon as the page uses one: `dispatchEvent` returns false if that has worked. */
const unplugMicrophone = (page: Page) =>
  expect
    .poll(() => page.evaluate(() => dispatchEvent(new Event('unplugged', { cancelable: true }))))
    .toBe(false);

test('a video recording uses another microphone if the headset was unplugged before, and stops if its microphone is unplugged', async ({
  browser,
}) => {
  const { marina } = await openFriends(browser, { prepare: mockUnplugging });
  await button(marina, 'Камера').tap();
  await button(marina, 'Видео').tap();
  await unplugMicrophone(marina);
  await button(marina, 'Начать запись').tap();
  await expect(recordingTimer(marina)).toBeVisible();
  await unplugMicrophone(marina);
  await expect(marina.getByRole('button', { name: /^Убрать video/ })).toBeVisible();
});
