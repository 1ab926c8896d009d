import { expect, type Page } from '@playwright/test';
import { callApiAs, createUser, sendMessagesAs } from './control.ts';
import { chatRow, composer, openFriends, send, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { createFinger } from './touch.ts';
import { openWindow } from './windows.ts';

/** One green pixel. */
const PHOTO = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M/wHwAEBgIApD5fRAAAAABJRU5ErkJggg==',
  'base64',
);

test('theme, colour and a custom background photo apply immediately and survive a reload', async ({
  browser,
}) => {
  const { igor, marina } = await openFriends(browser);
  await igor.goto('/profile/appearance');
  const label = igor.getByText('Классическая');
  expect(await label.evaluate((text) => text.scrollWidth - text.clientWidth)).toBe(0); // not cut off
  await igor.getByRole('radio', { name: 'Светлая', exact: true }).click();
  const readBackground = () => igor.evaluate(() => getComputedStyle(document.body).backgroundColor);
  const classicColour = await readBackground();
  await igor.getByRole('radio', { name: 'Океан' }).click();
  await expect.poll(readBackground).not.toBe(classicColour);
  const oceanColour = await readBackground();
  await igor.getByRole('button', { name: 'Вправо' }).click();
  await expect(igor.getByRole('radio', { name: 'Графит' })).toBeInViewport();
  const chooser = igor.waitForEvent('filechooser');
  await igor.getByText('Выбрать из галереи').click();
  await (await chooser).setFiles({ name: 'own.png', mimeType: 'image/png', buffer: PHOTO });
  await expect(igor.getByRole('radio', { name: 'Своё фото' })).toBeChecked();
  await igor.goto('/chats');
  await igor.getByRole('button', { name: /Марина Ветрова/ }).click();
  const photo = igor.locator('img[src^="blob:"]').first();
  await expect(photo).toBeVisible();
  expect(await readBackground()).toBe(oceanColour);

  await marina.goto('/profile/appearance');
  await marina.getByRole('radio', { name: 'Свой цвет' }).tap();
  const colourArea = marina.getByLabel('Насыщенность и яркость');
  await colourArea.tap({ trial: true }); // waits until the sheet has stopped moving
  const box = (await colourArea.boundingBox())!;
  const { swipe } = await createFinger(marina);
  // The finger leaves the area at the bottom, where all colours are black.
  await swipe({ x: box.x + 50, y: box.y + 50 }, { x: box.x + 5, y: box.y + box.height + 80 });
  const field = marina.getByLabel('Цвет', { exact: true });
  await expect(field).toHaveValue('#000000');
  await field.press('ControlOrMeta+a');
  await field.pressSequentially('#1a2b3c');
  await field.blur();
  await expect(field).toHaveValue('#1A2B3C');
  await marina.waitForTimeout(400); // browsers do not turn a touch into a click any sooner
  await marina.getByRole('button', { name: 'Применить' }).tap();
  await expect(marina.getByRole('radio', { name: 'Свой цвет' })).toBeChecked();
});

test("storage settings changed in two tabs are synced, and neither tab reverts the other's", async ({
  browser,
  baseURL,
}) => {
  const person = await createUser(baseURL);
  const firstTab = await openWindow(browser, WIDE);
  const otherTab = await firstTab.context().newPage();
  await signIn(firstTab, person.email, person.password);
  for (const tab of [firstTab, otherTab]) await tab.goto('/profile/storage');
  const findLimitOption = (tab: Page, name: string) => tab.getByRole('radio', { name, exact: true });
  await findLimitOption(firstTab, '1 неделя').click();
  await expect(findLimitOption(otherTab, '1 неделя')).toBeChecked();
  await findLimitOption(otherTab, '16 ГБ').click();
  await expect(findLimitOption(firstTab, '16 ГБ')).toBeChecked();
  await firstTab.goto('/profile/storage');
  for (const name of ['1 неделя', '16 ГБ']) await expect(findLimitOption(firstTab, name)).toBeChecked();
});

test('all colours follow the system theme, even while messages arrive', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await igor.goto('/profile/appearance');
  await igor.getByRole('radio', { name: 'Системная' }).click();
  const parts = [
    chatRow(igor, 'Марина Ветрова').getByText('Марина Ветрова'),
    composer(igor),
    igor.locator('body'),
  ];
  const readColours = () =>
    Promise.all(
      parts.map((part) =>
        part.evaluate((element) => {
          const { color, backgroundColor } = getComputedStyle(element);
          return color + backgroundColor;
        }),
      ),
    );
  const expectedColours: Record<string, string[]> = {};
  for (const colorScheme of ['light', 'dark'] as const) {
    await igor.emulateMedia({ colorScheme });
    await igor.goto('/chats');
    await chatRow(igor, 'Марина Ветрова').click();
    await expect(composer(igor)).toBeVisible();
    expectedColours[colorScheme] = await readColours();
  }
  for (const [index, lightColour] of expectedColours.light!.entries())
    expect(lightColour).not.toBe(expectedColours.dark![index]);
  for (let round = 0; round < 20; round++) {
    const colorScheme = round % 2 ? 'dark' : 'light';
    await Promise.all([igor.emulateMedia({ colorScheme }), send(marina, `Сообщение ${round}`)]);
    await expect.poll(readColours).toEqual(expectedColours[colorScheme]);
  }
});

test('all screens show their title in the same position', async ({ page, baseURL }) => {
  const person = await createUser(baseURL);
  await signIn(page, person.email, person.password);
  const positions: unknown[] = [];
  for (const [path, title] of [
    ['/profile/devices', 'Устройства'],
    ['/calls/new', 'Новый звонок'],
    ['/chats/new-group', 'Новая группа'],
    ['/share?text=1', 'Отправить в чат'],
  ] as const) {
    await page.goto(path);
    const { x, y, height } = (await page.getByRole('heading', { name: title }).boundingBox())!;
    positions.push({ x, y, height });
  }
  for (const position of positions) expect(position).toEqual(positions[0]);
});

test('the background of the page is visible around the rounded corners of the tab bar', async ({
  page,
  baseURL,
}) => {
  const person = await createUser(baseURL);
  await signIn(page, person.email, person.password);
  const bar = page.getByRole('tablist').last();
  for (const name of ['Лента', 'Профиль', 'Контакты']) {
    await bar.getByRole('tab', { name }).click();
    const { y: barTop } = (await bar.boundingBox())!;
    const aboveBar = barTop - 1;
    const besideCorner = barTop + 2;
    const readBackgrounds = () =>
      page.evaluate(
        (positions) =>
          positions.map((y) => {
            let element = document.elementFromPoint(1, y);
            while (element && getComputedStyle(element).backgroundColor === 'rgba(0, 0, 0, 0)') {
              element = element.parentElement;
            }
            return element && getComputedStyle(element).backgroundColor;
          }),
        [aboveBar, besideCorner],
      );
    await expect.poll(async () => new Set(await readBackgrounds()).size).toBe(1);
  }
});

test('a space chip can be tapped across the full height of its strip, and its highlight grows with the unread count', async ({
  browser,
  baseURL,
}) => {
  const [reader, writer] = await Promise.all([createUser(baseURL), createUser(baseURL)]);
  await callApiAs(baseURL, reader.username, 'POST', '/spaces', {});
  const sendMessages = (count: number) =>
    sendMessagesAs(
      baseURL,
      writer.username,
      reader.username,
      Array.from({ length: count }, (_, index) => `${index}`),
    );
  await sendMessages(99);
  const page = await openWindow(browser, { hasTouch: true });
  await signIn(page, reader.email, reader.password);
  const globalSpace = page.getByRole('tab', { name: 'Глобальное пространство' });
  for (const chip of [page.getByRole('tab', { name: /^Пространство/ }), globalSpace]) {
    const { x, y, width } = (await chip.boundingBox())!;
    await page.touchscreen.tap(x + width / 2, y - 3); // above the chip, but still in the strip
    await expect(chip).toHaveAttribute('aria-selected', 'true');
  }

  const highlight = page.getByRole('tablist').filter({ has: globalSpace }).locator('> *').first();
  await sendMessages(1);
  await expect(globalSpace).toContainText('99+');
  await expect(globalSpace).toHaveAccessibleName('Глобальное пространство, непрочитанных: 100');
  await expect.poll(() => highlight.boundingBox()).toEqual(await globalSpace.boundingBox());
});
