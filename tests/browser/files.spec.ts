import { readFile, writeFile } from 'node:fs/promises';
import { type Download, expect, type Page } from '@playwright/test';
import { BROWSER_ARGS, FULL_BROWSER } from './environment.ts';
import { cancelReload, chatRow, composer, openFriends, pickFiles, recordingTimer } from './people.ts';
import { dropPhotos } from './photos.ts';
import { test } from './test.ts';

test.use({ launchOptions: { ...FULL_BROWSER, args: BROWSER_ARGS } });

const inChat = (page: Page, name: string) => page.getByRole('log').getByRole('button', { name }).first();
const send = (page: Page) => page.getByRole('button', { name: 'Отправить', exact: true }).click();

/** Returns the widths of all photos, but not of avatars and thumbnails. */
const readPhotoWidths = (page: Page, role: 'log' | 'dialog' = 'log') =>
  page
    .getByRole(role)
    .locator('img')
    .evaluateAll((images: HTMLImageElement[]) =>
      images.map(({ naturalWidth }) => naturalWidth).filter((width) => width > 1000),
    );

test('at most ten dropped photos are attached, and they arrive as an album of smaller images', async ({
  browser,
}) => {
  const { igor, marina } = await openFriends(browser);
  await dropPhotos(composer(igor), 12);
  await expect(igor.getByText('Не больше 10 файлов')).toBeVisible();
  await expect(igor.getByRole('button', { name: /^Убрать/ })).toHaveCount(10);
  for (const index of [9, 0, 5, 2, 7, 3]) {
    await igor.getByRole('button', { name: `Убрать ${index}.jpg` }).click();
  }
  await composer(igor).fill('С озера');
  await send(igor);
  await expect(marina.getByRole('log').getByText('С озера')).toBeVisible();
  await expect.poll(() => readPhotoWidths(marina)).toEqual([1280, 1280, 1280, 1280]);
});

test('a dropped photo is released from memory once it is sent, and can still be viewed', async ({
  browser,
}) => {
  const { igor, marina } = await openFriends(browser);
  await dropPhotos(composer(igor), 1);
  const droppedPhotoUrl = await igor.locator('img[src^="blob:"]').getAttribute('src');
  await send(igor);
  await expect.poll(() => readPhotoWidths(marina)).toEqual([1280]);
  const canLoad = (url: string | null) =>
    fetch(url!).then(
      () => true,
      () => false,
    );
  await expect.poll(() => igor.evaluate(canLoad, droppedPhotoUrl)).toBe(false);
  await inChat(igor, 'Фото').click();
  await expect.poll(() => readPhotoWidths(igor, 'dialog')).toContain(1280);
});

test('photos dropped on a chat in the list are sent immediately', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await dropPhotos(igor.locator('[id^=chat-row-]', { hasText: 'Марина' }), 2);
  await expect.poll(() => readPhotoWidths(marina)).toEqual([1280, 1280]);
});

test('documents with any name are saved unchanged', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  const files = { 'пусто.txt': '', '100% #1.txt': 'План', [`${'Список '.repeat(20)}.txt`]: 'Котелок' };
  await pickFiles(igor, files);
  await send(igor);
  for (const [name, text] of Object.entries(files)) {
    await inChat(marina, name).tap(); // downloads it
    let download: Download | null = null;
    await expect(async () => {
      const downloadStarted = marina.waitForEvent('download', { timeout: 1000 }).catch(() => null);
      await inChat(marina, name).tap();
      download = await downloadStarted;
      expect(download).not.toBe(null);
    }).toPass();
    expect(await readFile(await download!.path(), 'utf8')).toBe(text);
  }
});

test('a document that is picked instead of a photo is sent as a file', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await pickFiles(igor, { 'план.txt': 'План' }, { source: 'Галерея' });
  await send(igor);
  await expect(inChat(marina, 'план.txt')).toBeVisible();
});

test('an SVG image is sent as a file: displayed, it could block the page', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await igor.getByRole('button', { name: 'Прикрепить' }).click();
  const fileChooser = igor.waitForEvent('filechooser');
  await igor.getByRole('button', { name: 'Галерея' }).click();
  await (await fileChooser).setFiles({
    name: 'схема.svg',
    mimeType: 'image/svg+xml',
    buffer: Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200" />'),
  });
  await send(igor);
  await expect(inChat(marina, 'схема.svg')).toBeVisible();
});

test('a document that has changed since it was attached has to be attached again', async ({ browser }) => {
  const { igor } = await openFriends(browser);
  const path = test.info().outputPath('договор.txt');
  await writeFile(path, 'Черновик');
  await igor.getByRole('button', { name: 'Прикрепить' }).click();
  const fileChooser = igor.waitForEvent('filechooser');
  await igor.getByRole('button', { name: 'Внутреннее хранилище' }).click();
  await (await fileChooser).setFiles(path);
  await expect(igor.getByRole('button', { name: 'Убрать договор.txt' })).toBeVisible();
  await writeFile(path, 'Исправлено и подписано');
  await send(igor);
  await expect(igor.getByText('Файл недоступен — прикрепите его заново')).toBeVisible();
});

test('a message with a file can be edited while it waits offline, and is sent after a reload', async ({
  browser,
}) => {
  const { igor, marina } = await openFriends(browser);
  await pickFiles(igor, { 'план.txt': 'План' });
  await igor.context().setOffline(true);
  await composer(igor).fill('Лови');
  await send(igor);
  await igor.getByRole('log').getByText('Лови').click({ button: 'right' });
  await igor.getByRole('menuitem', { name: 'Изменить' }).click();
  await expect(igor.getByRole('button', { name: 'Убрать план.txt' })).toBeVisible();
  await composer(igor).fill('Лови план');
  await send(igor);
  await expect(igor.getByRole('log').getByText('Лови план')).toBeVisible();
  await igor.waitForTimeout(500); // an immediate reload would lose the picked file
  await igor.context().setOffline(false);
  await igor.reload();
  await expect(marina.getByRole('log').getByText('Лови план')).toBeVisible();
  await expect(inChat(marina, 'план.txt')).toBeVisible();
});

/** Sends two files, and reloads the page when only one has reached the server. */
async function reloadBetweenFiles(page: Page, beforeUploadContinues = async () => {}) {
  let uploadCount = 0;
  await page.context().route(/\/storage\//, (route) => {
    const isUpload = route.request().method() === 'PUT';
    if (isUpload) uploadCount += 1;
    const isSecondFile = isUpload && uploadCount > 1;
    if (!isSecondFile) return route.continue();
  });
  const firstFileUploaded = page.waitForResponse(/\/attachments\/.*\/complete/);
  await pickFiles(page, { 'план.txt': 'План', 'карта.txt': 'Карта' });
  await composer(page).fill('Лови');
  await send(page);
  await firstFileUploaded;
  await page.waitForTimeout(500); // the device has recorded it by then
  await page.reload();
  await beforeUploadContinues();
  await page.context().unroute(/\/storage\//);
}

test('a message is sent even if the page was reloaded between its file uploads', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await reloadBetweenFiles(igor);
  await igor.reload();
  await expect(inChat(marina, 'план.txt')).toBeVisible();
  await expect(inChat(marina, 'карта.txt')).toBeVisible();
});

test('a message edited after a reload keeps the file that was already uploaded', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await reloadBetweenFiles(igor, async () => {
    await igor.getByRole('button', { name: /Марина Ветрова/ }).click();
    await igor.getByRole('log').getByText('Лови').click({ button: 'right' });
    await igor.getByRole('menuitem', { name: 'Изменить' }).click();
    await expect(igor.getByRole('button', { name: 'Убрать план.txt' })).toBeVisible();
  });
  await composer(igor).fill('Лови обе');
  await send(igor);
  await expect(marina.getByRole('log').getByText('Лови обе')).toBeVisible();
  await expect(inChat(marina, 'план.txt')).toBeVisible();
  await expect(inChat(marina, 'карта.txt')).toBeVisible();
});

test('a file added to a sent message arrives even if the page was reloaded during the upload', async ({
  browser,
}) => {
  const { igor, marina } = await openFriends(browser);
  await composer(igor).fill('Смета');
  await send(igor);
  await igor.context().route(/\/storage\//, () => {}); // never responds
  await igor.getByRole('log').getByText('Смета').click({ button: 'right' });
  await igor.getByRole('menuitem', { name: 'Изменить' }).click();
  const uploadStarted = igor.waitForRequest(/\/storage\//);
  await pickFiles(igor, { 'смета.txt': 'Доски' }, { opener: 'Нажмите, чтобы добавить медиа' });
  await composer(igor).fill('Смета на лето');
  await igor.getByRole('button', { name: 'Сохранить' }).click();
  await uploadStarted;
  await igor.context().unroute(/\/storage\//);
  await igor.reload();
  await expect(marina.getByRole('log').getByText('Смета на лето')).toBeVisible();
  await expect(inChat(marina, 'смета.txt')).toBeVisible();
});

test('the browser asks before it closes a page that is still copying a file', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await igor.evaluate(() => {
    const { createWritable } = FileSystemFileHandle.prototype;
    const copyingAllowed = new Promise((resolve) => window.addEventListener('copying-allowed', resolve));
    FileSystemFileHandle.prototype.createWritable = async function (...options) {
      await copyingAllowed;
      return createWritable.apply(this, options);
    };
  });
  await pickFiles(igor, { 'кино.txt': 'Кино' });
  await send(igor);
  await expect(igor.getByRole('log').getByText('кино.txt')).toBeVisible();
  await cancelReload(igor);
  await igor.evaluate(() => window.dispatchEvent(new Event('copying-allowed')));
  await expect(inChat(marina, 'кино.txt')).toBeVisible();
});

test('the browser asks before it closes a page that is still resizing a sent photo', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  const resizingAllowed = Promise.withResolvers<void>();
  await igor.route(/image-worker/, async (route) => {
    await resizingAllowed.promise;
    await route.continue();
  });
  await dropPhotos(composer(igor), 1);
  await expect(igor.getByRole('button', { name: 'Убрать 0.jpg' })).toBeVisible();
  await composer(igor).fill('С озера');
  await send(igor);
  await cancelReload(igor);
  resizingAllowed.resolve();
  await expect(marina.getByRole('log').getByText('С озера')).toBeVisible();
});

test('releasing the microphone button sends the recording, and a hands-free recording is only discarded after confirmation', async ({
  browser,
}) => {
  const { igor, marina } = await openFriends(browser);
  const microphone = igor.getByRole('button', { name: 'Записать голосовое сообщение' });
  await microphone.hover();
  await igor.mouse.down();
  await expect(recordingTimer(igor)).toBeVisible();
  await igor.mouse.up();
  await expect(marina.getByRole('log').getByText(/^0:0[1-9]$/)).toBeVisible();

  await igor.mouse.down();
  await expect(recordingTimer(igor)).toHaveCount(2); // the length of the sent message looks the same
  await igor.keyboard.press('Escape');
  await expect(igor.getByRole('button', { name: 'Сбросить' })).toBeVisible();
  await igor.mouse.up();
  await igor.getByRole('button', { name: 'Сбросить' }).click();
  await chatRow(igor, 'Марина Ветрова').click();

  await microphone.press('Enter');
  await expect(igor.getByRole('button', { name: 'Приостановить запись' })).toBeVisible();
  await cancelReload(igor);
  for (const exit of [chatRow(igor, 'Уведомления'), igor.getByRole('button', { name: 'Закрыть чат' })]) {
    await exit.click();
    await igor.getByRole('button', { name: 'Продолжить', exact: true }).click();
  }
  await igor.getByRole('button', { name: 'Закрыть чат' }).click();
  await igor.getByRole('button', { name: 'Сбросить' }).click();
  await expect(igor.getByText('Выберите чат, чтобы начать переписку')).toBeVisible();

  // The back button of a phone has the same effect as Escape.
  await marina.getByRole('button', { name: 'Записать голосовое сообщение' }).press('Enter');
  await expect(marina.getByRole('button', { name: 'Приостановить запись' })).toBeVisible();
  await marina.keyboard.press('Escape');
  await marina.getByRole('button', { name: 'Сбросить' }).tap();
  await expect(chatRow(marina, 'Игорь Соколов')).toBeVisible();
});
