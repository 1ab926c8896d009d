import { readFileSync } from 'node:fs';
import { type Browser, type BrowserContextOptions, expect, type Page } from '@playwright/test';
import { type FileDescription, sendEncryptedFile } from '../helpers/encrypted-files.ts';
import { createSolidWebp } from '../helpers/solid-image.ts';
import { createFriends, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { createFinger } from './touch.ts';
import { openWindow } from './windows.ts';

const PHOTO = readFileSync('server/demo/files/zakat.jpg');

/** Opens Marina's chat with Igor, who sends photos through the API. */
async function openChatWithPhotos(
  browser: Browser,
  count: number,
  options: BrowserContextOptions = { hasTouch: true },
) {
  const { baseURL } = test.info().project.use;
  const friends = await createFriends(baseURL);
  const marina = await openWindow(browser, options);
  await signIn(marina, friends.marina.email, friends.marina.password);
  await marina.getByRole('button', { name: /Игорь Соколов/ }).click();
  const description = {
    name: 'Закат.jpg',
    mime: 'image/jpeg',
    kind: 'image',
    width: 1280,
    height: 960,
  } as const;
  const sendPhoto = (photo: Uint8Array = PHOTO, overrides: Partial<FileDescription> = {}) =>
    sendEncryptedFile(
      baseURL,
      friends.igor.username,
      friends.marina.userId,
      { ...description, ...overrides },
      photo.length,
      (start, length) => photo.subarray(start, start + length),
    );
  for (let sent = 0; sent < count; sent++) await sendPhoto();
  await expect(photos(marina)).toHaveCount(count);
  return { marina, sendPhoto };
}

const photos = (page: Page) => page.getByRole('log').getByRole('button', { name: 'Фото', exact: true });
const viewer = (page: Page) => page.getByRole('dialog', { name: 'Просмотр фото' });
const measurePhotoWidth = async (page: Page) =>
  (await viewer(page).getByRole('img', { name: 'Фото' }).boundingBox())?.width;
const LEFT = { x: 60, y: 300 };
const RIGHT = { x: 340, y: 300 };

test('Escape first closes the reactions on top of a photo, then the photo', async ({ browser }) => {
  const { marina } = await openChatWithPhotos(browser, 1, WIDE);
  await photos(marina).click();
  const moreButton = viewer(marina).getByRole('button', { name: 'Больше реакций' });
  await moreButton.click();
  await expect(moreButton).toHaveCount(0);
  await marina.keyboard.press('Escape');
  await expect(moreButton).toBeVisible();
  await marina.keyboard.press('Escape');
  await expect(viewer(marina)).toHaveCount(0);
});

test('the photos of a chat can be browsed by swiping and with the thumbnail strip', async ({ browser }) => {
  const { marina } = await openChatWithPhotos(browser, 5);
  await photos(marina).last().tap();
  await expect(viewer(marina).getByText('5 / 5')).toBeVisible();

  const { swipe } = await createFinger(marina);
  await swipe(LEFT, RIGHT);
  await expect(viewer(marina).getByText('4 / 5')).toBeVisible();
  await viewer(marina).getByRole('button', { name: '1 из 5' }).tap();
  await expect(viewer(marina).getByText('1 / 5')).toBeVisible();
  await swipe(LEFT, RIGHT); // has no effect: there is no photo before the first one
  await swipe(RIGHT, LEFT, { restMs: 100 }); // browsers ignore a tap right after a quick swipe
  await expect(viewer(marina).getByText('2 / 5')).toBeVisible();
  await viewer(marina).getByRole('button', { name: 'Назад' }).tap();
  await expect(viewer(marina)).toHaveCount(0);

  await photos(marina).last().tap();
  await expect(viewer(marina)).toBeVisible();
  await marina.goBack(); // to the chat list, which the photo must not cover
  await expect(viewer(marina)).toHaveCount(0);
});

test('the mouse wheel zooms a photo, a trackpad swipe switches to another one, and Ctrl+C copies it', async ({
  browser,
}) => {
  const { marina } = await openChatWithPhotos(browser, 2, WIDE);
  await photos(marina).last().dblclick(); // the second click must not hide the controls
  await expect(viewer(marina).getByText('2 / 2')).toBeVisible();
  const fullWidth = await measurePhotoWidth(marina);
  await marina.mouse.move(640, 300);
  await marina.mouse.wheel(0, -360);
  await expect.poll(() => measurePhotoWidth(marina)).toBeGreaterThan(fullWidth! * 1.5);
  await viewer(marina).getByRole('button', { name: '2 из 2' }).click(); // already open: it must stay zoomed
  await marina.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
  expect(await measurePhotoWidth(marina)).toBeGreaterThan(fullWidth! * 1.5);
  await marina.mouse.move(640, 300);
  await marina.mouse.wheel(0, 720);
  await expect.poll(() => measurePhotoWidth(marina)).toBe(fullWidth);
  await marina.mouse.wheel(-200, 0); // in one event, because a short pause counts as lifting the fingers
  await expect(viewer(marina).getByText('1 / 2')).toBeVisible();
  await marina.context().grantPermissions(['clipboard-write']);
  await marina.keyboard.press('Control+c');
  await expect(marina.getByText('Картинка скопирована')).toBeVisible();
  await marina.keyboard.press('Escape');
  await expect(viewer(marina)).toHaveCount(0);
});

test('a photo that failed to load shows an error, and loads after a tap', async ({ browser }) => {
  const { marina, sendPhoto } = await openChatWithPhotos(browser, 1);
  await marina.route(/\/storage\//, (route) => route.fulfill({ status: 500 }));
  await sendPhoto();
  await expect(marina.getByRole('button', { name: 'Скачать фото' })).toBeVisible();
  await photos(marina).tap();
  await viewer(marina).getByRole('button', { name: '2 из 2' }).tap();
  const retryButton = viewer(marina).getByRole('button', {
    name: 'Не удалось загрузить — нажмите, чтобы повторить',
  });
  await expect(retryButton).toBeVisible();
  await marina.unroute(/\/storage\//);
  await retryButton.tap();
  await expect(retryButton).toHaveCount(0);
  await viewer(marina).getByRole('button', { name: 'Назад' }).tap();
  await expect(photos(marina)).toHaveCount(2);
});

test('photos that were cleared from the cache are downloaded again when their chat opens', async ({
  browser,
}) => {
  const { marina } = await openChatWithPhotos(browser, 1);
  const loadedPhotos = marina.getByRole('log').locator('img[src^="blob:"]');
  await expect(loadedPhotos).toHaveCount(1);
  await marina.goto('/profile/storage');
  await marina.getByRole('button', { name: /^Очистить кэш\s+\d/ }).tap();
  await marina.getByRole('alertdialog').getByRole('button', { name: 'Очистить кэш' }).tap();
  await expect(marina.getByText('Кэш пуст')).toBeVisible();
  await marina.goto('/chats');
  await marina.getByRole('button', { name: /Игорь Соколов/ }).tap();
  await expect(loadedPhotos).toHaveCount(1);
});

test('a tiny file whose photo would exhaust the memory is rendered neither in full nor as a preview', async ({
  browser,
}) => {
  const { marina, sendPhoto } = await openChatWithPhotos(browser, 1);
  const renderedImages = marina.getByRole('log').locator('img');
  await expect(renderedImages).toHaveCount(1);
  const hugeImage = createSolidWebp(16_384);
  await sendPhoto(hugeImage, { thumb: hugeImage.toString('base64') });
  await expect(photos(marina)).toHaveCount(2);
  await expect(renderedImages).toHaveCount(1);
});
