import { expect, type Page } from '@playwright/test';
import { newPerson } from './control.ts';
import { openFriends, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { finger } from './touch.ts';

/** One green pixel. */
const PHOTO = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M/wHwAEBgIApD5fRAAAAABJRU5ErkJggg==',
  'base64',
);

test('theme, colour and an own photo show at once, and are there after a reload', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await igor.goto('/profile/appearance');
  await igor.getByRole('radio', { name: 'Светлая', exact: true }).click();
  const background = () => igor.evaluate(() => getComputedStyle(document.body).backgroundColor);
  const classic = await background();
  await igor.getByRole('radio', { name: 'Океан' }).click();
  await expect.poll(background).not.toBe(classic);
  const ocean = await background();
  const chooser = igor.waitForEvent('filechooser');
  await igor.getByText('Выбрать из галереи').click();
  await (await chooser).setFiles({ name: 'own.png', mimeType: 'image/png', buffer: PHOTO });
  await expect(igor.getByRole('radio', { name: 'Своё фото' })).toBeChecked();
  await igor.goto('/chats');
  await igor.getByRole('button', { name: /Марина Ветрова/ }).click();
  const photo = igor.locator('img[src^="blob:"]').first();
  await expect(photo).toBeVisible();
  expect(await background()).toBe(ocean);

  await marina.goto('/profile/appearance');
  await marina.getByRole('radio', { name: 'Свой цвет' }).tap();
  const colours = marina.getByLabel('Насыщенность и яркость');
  await colours.tap({ trial: true }); // the sheet has come to rest
  const area = (await colours.boundingBox())!;
  const { swipe } = await finger(marina);
  await swipe({ x: area.x + 50, y: area.y + 50 }, { x: area.x + 5, y: area.y + area.height + 80 });
  await expect(marina.getByLabel('Цвет', { exact: true })).toHaveValue('#000000');
  await marina.waitForTimeout(400); // browsers make no click of a touch that follows sooner
  await marina.getByRole('button', { name: 'Применить' }).tap();
  await expect(marina.getByRole('radio', { name: 'Свой цвет' })).toBeChecked();
});

test('a storage limit of one tab holds in the other, which takes nothing back', async ({
  browser,
  baseURL,
}) => {
  const person = await newPerson(baseURL);
  const context = await browser.newContext({ ...WIDE, baseURL });
  const [one, other] = [await context.newPage(), await context.newPage()];
  await signIn(one, person.email, person.password);
  for (const tab of [one, other]) await tab.goto('/profile/storage');
  const limit = (tab: Page, name: string) => tab.getByRole('radio', { name, exact: true });
  await limit(one, '1 неделя').click();
  await expect(limit(other, '1 неделя')).toBeChecked();
  await limit(other, '16 ГБ').click();
  await expect(limit(one, '16 ГБ')).toBeChecked();
  await one.goto('/profile/storage');
  for (const name of ['1 неделя', '16 ГБ']) await expect(limit(one, name)).toBeChecked();
});
