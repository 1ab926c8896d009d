import { readFile, writeFile } from 'node:fs/promises';
import { type Download, expect, type Page } from '@playwright/test';
import { BROWSER_ARGS, WHOLE_BROWSER } from './address.ts';
import { beginToReload, chatRow, composer, openFriends, pickFiles, someSeconds } from './people.ts';
import { dropPhotos } from './photos.ts';
import { test } from './test.ts';

test.use({ launchOptions: { ...WHOLE_BROWSER, args: BROWSER_ARGS } });

const inChat = (page: Page, name: string) => page.getByRole('log').getByRole('button', { name }).first();
const send = (page: Page) => page.getByRole('button', { name: 'Отправить', exact: true }).click();

const photoWidths = (page: Page, role: 'log' | 'dialog' = 'log') =>
  page
    .getByRole(role)
    .locator('img')
    .evaluateAll((images: HTMLImageElement[]) =>
      images.map(({ naturalWidth }) => naturalWidth).filter((width) => width > 1000),
    );

test('of many dropped photos ten wait, and arrive as an album, made smaller', async ({ browser }) => {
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
  await expect.poll(() => photoWidths(marina)).toEqual([1280, 1280, 1280, 1280]);
});

test('a dropped photo leaves the memory once it is sent, and can still be looked at', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await dropPhotos(composer(igor), 1);
  const dropped = await igor.locator('img[src^="blob:"]').getAttribute('src');
  await send(igor);
  await expect.poll(() => photoWidths(marina)).toEqual([1280]);
  const isThere = (address: string | null) =>
    fetch(address!).then(
      () => true,
      () => false,
    );
  await expect.poll(() => igor.evaluate(isThere, dropped)).toBe(false);
  await inChat(igor, 'Фото').click();
  await expect.poll(() => photoWidths(igor, 'dialog')).toContain(1280);
});

test('photos dropped on a chat of the list go out at once', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await dropPhotos(igor.locator('[id^=chat-row-]', { hasText: 'Марина' }), 2);
  await expect.poll(() => photoWidths(marina)).toEqual([1280, 1280]);
});

test('documents of any name are saved as they were', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  const files = { 'пусто.txt': '', '100% #1.txt': 'План', [`${'Список '.repeat(20)}.txt`]: 'Котелок' };
  await pickFiles(igor, files);
  await send(igor);
  for (const [name, text] of Object.entries(files)) {
    await inChat(marina, name).tap(); // fetches it
    let saved: Download | null = null;
    await expect(async () => {
      const saving = marina.waitForEvent('download', { timeout: 1000 }).catch(() => null);
      await inChat(marina, name).tap();
      saved = await saving;
      expect(saved).not.toBe(null);
    }).toPass();
    expect(await readFile(await saved!.path(), 'utf8')).toBe(text);
  }
});

test('a document that is chosen in place of a photo goes along as it is', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await pickFiles(igor, { 'план.txt': 'План' }, { source: 'Галерея' });
  await send(igor);
  await expect(inChat(marina, 'план.txt')).toBeVisible();
});

test('a document that was saved anew since it was attached is to be attached again', async ({ browser }) => {
  const { igor } = await openFriends(browser);
  const path = test.info().outputPath('договор.txt');
  await writeFile(path, 'Черновик');
  await igor.getByRole('button', { name: 'Прикрепить' }).click();
  const choosing = igor.waitForEvent('filechooser');
  await igor.getByRole('button', { name: 'Внутреннее хранилище' }).click();
  await (await choosing).setFiles(path);
  await expect(igor.getByRole('button', { name: 'Убрать договор.txt' })).toBeVisible();
  await writeFile(path, 'Исправлено и подписано');
  await send(igor);
  await expect(igor.getByText('Файл недоступен — прикрепите его заново')).toBeVisible();
});

test('a file that waits for the line can be taken back, and is sent after a reload', async ({ browser }) => {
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
  await igor.waitForTimeout(500); // a picked file that the page loses at once is lost
  await igor.context().setOffline(false);
  await igor.reload();
  await expect(marina.getByRole('log').getByText('Лови план')).toBeVisible();
  await expect(inChat(marina, 'план.txt')).toBeVisible();
});

/** Two files, of which one has reached the server when the page is reloaded. */
async function reloadBetweenFiles(page: Page, meanwhile = async () => {}) {
  let sent = 0;
  await page.context().route(/\/storage\//, (route) => {
    if (route.request().method() !== 'PUT' || ++sent === 1) return route.continue();
  });
  const isThere = page.waitForResponse(/\/attachments\/.*\/complete/);
  await pickFiles(page, { 'план.txt': 'План', 'карта.txt': 'Карта' });
  await composer(page).fill('Лови');
  await send(page);
  await isThere;
  await page.waitForTimeout(500); // the device has noted it
  await page.reload();
  await meanwhile();
  await page.context().unroute(/\/storage\//);
}

test('a message goes out although the page was reloaded between its files', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await reloadBetweenFiles(igor);
  await igor.reload();
  await expect(inChat(marina, 'план.txt')).toBeVisible();
  await expect(inChat(marina, 'карта.txt')).toBeVisible();
});

test('a message taken back after a reload still has the file that had arrived', async ({ browser }) => {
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

test('a file joins a sent message although the page was reloaded before it had left', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await composer(igor).fill('Смета');
  await send(igor);
  await igor.context().route(/\/storage\//, () => {}); // no answer
  await igor.getByRole('log').getByText('Смета').click({ button: 'right' });
  await igor.getByRole('menuitem', { name: 'Изменить' }).click();
  const isOnItsWay = igor.waitForRequest(/\/storage\//);
  await pickFiles(igor, { 'смета.txt': 'Доски' }, { opener: 'Нажмите, чтобы добавить медиа' });
  await composer(igor).fill('Смета на лето');
  await igor.getByRole('button', { name: 'Сохранить' }).click();
  await isOnItsWay;
  await igor.context().unroute(/\/storage\//);
  await igor.reload();
  await expect(marina.getByRole('log').getByText('Смета на лето')).toBeVisible();
  await expect(inChat(marina, 'смета.txt')).toBeVisible();
});

test('the browser asks before a page goes that is still copying a file', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await igor.evaluate(() => {
    const { createWritable } = FileSystemFileHandle.prototype;
    const isReleased = new Promise((resolve) => window.addEventListener('large-file-read', resolve));
    FileSystemFileHandle.prototype.createWritable = async function (...options) {
      await isReleased;
      return createWritable.apply(this, options);
    };
  });
  await pickFiles(igor, { 'кино.txt': 'Кино' });
  await send(igor);
  await expect(igor.getByRole('log').getByText('кино.txt')).toBeVisible();
  await beginToReload(igor);
  await igor.evaluate(() => window.dispatchEvent(new Event('large-file-read')));
  await expect(inChat(marina, 'кино.txt')).toBeVisible();
});

test('the browser asks before a page goes that still makes a sent photo smaller', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  let goOn = () => {};
  const isAwaited = new Promise<void>((resolve) => (goOn = resolve));
  await igor.route(/pictures-worker/, async (route) => {
    await isAwaited;
    await route.continue();
  });
  await dropPhotos(composer(igor), 1);
  await expect(igor.getByRole('button', { name: 'Убрать 0.jpg' })).toBeVisible();
  await composer(igor).fill('С озера');
  await send(igor);
  await beginToReload(igor);
  goOn();
  await expect(marina.getByRole('log').getByText('С озера')).toBeVisible();
});

test('a held microphone sends, and a locked one asks before it loses what was said', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  const microphone = igor.getByRole('button', { name: 'Записать голосовое сообщение' });
  await microphone.hover();
  await igor.mouse.down();
  await expect(someSeconds(igor)).toBeVisible();
  await igor.mouse.up();
  await expect(marina.getByRole('log').getByText(/^0:0[1-9]$/)).toBeVisible();

  await igor.mouse.down();
  await expect(someSeconds(igor)).toHaveCount(2);
  await igor.keyboard.press('Escape');
  await expect(igor.getByRole('button', { name: 'Сбросить' })).toBeVisible();
  await igor.mouse.up();
  await igor.getByRole('button', { name: 'Сбросить' }).click();
  await chatRow(igor, 'Марина Ветрова').click();

  await microphone.press('Enter');
  await expect(igor.getByRole('button', { name: 'Приостановить запись' })).toBeVisible();
  await beginToReload(igor);
  for (const place of [chatRow(igor, 'Уведомления'), igor.getByRole('button', { name: 'Закрыть чат' })]) {
    await place.click();
    await igor.getByRole('button', { name: 'Продолжить', exact: true }).click();
  }
  await igor.getByRole('button', { name: 'Закрыть чат' }).click();
  await igor.getByRole('button', { name: 'Сбросить' }).click();
  await expect(igor.getByText('Выберите чат, чтобы начать переписку')).toBeVisible();

  // A phone's browser hears Escape where the phone has its way back.
  await marina.getByRole('button', { name: 'Записать голосовое сообщение' }).press('Enter');
  await expect(marina.getByRole('button', { name: 'Приостановить запись' })).toBeVisible();
  await marina.keyboard.press('Escape');
  await marina.getByRole('button', { name: 'Сбросить' }).tap();
  await expect(chatRow(marina, 'Игорь Соколов')).toBeVisible();
});
