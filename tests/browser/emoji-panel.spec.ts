import { expect, type Page } from '@playwright/test';
import { callApiAs } from './control.ts';
import { composer, openFriends, timeline } from './people.ts';
import { test } from './test.ts';

test.use({ serviceWorkers: 'allow' });

const openPanel = (page: Page) => page.getByRole('button', { name: 'Эмодзи, GIF и стикеры' }).click();

test('emoji, a GIF and a sticker are found in the emoji panel and sent', async ({ browser, baseURL }) => {
  const { igor, marina, friends } = await openFriends(browser);
  await composer(igor).pressSequentially('Ура ');
  await openPanel(igor);
  await igor.getByRole('button', { name: '😂', exact: true }).click();
  await igor.getByRole('button', { name: '❤️', exact: true }).click();
  await igor.getByRole('button', { name: 'Стереть' }).click();
  await igor.getByPlaceholder('Поиск эмодзи').fill('fire');
  await igor.getByRole('button', { name: '🔥', exact: true }).click();
  await composer(igor).press('Enter');
  await expect(timeline(marina).getByText('Ура 😂🔥')).toBeVisible();

  await openPanel(marina);
  await marina.getByRole('tab', { name: 'GIF' }).click();
  await marina.getByPlaceholder('Поиск GIF').fill('hooray');
  await marina.getByRole('button', { name: 'Ура', exact: true }).click();
  await expect(timeline(igor).getByText('GIF')).toBeVisible();

  // The panel reopens on the last tab, and lists recent items.
  await openPanel(marina);
  await expect(marina.getByText('Недавние')).toBeVisible();
  await marina.getByRole('tab', { name: 'Стикеры' }).click();
  await marina.getByRole('button', { name: '👍', exact: true }).click();
  await marina
    .getByRole('button', { name: /^Стикер/ })
    .first()
    .click();
  await expect(timeline(igor).getByLabel(/^Стикер/)).toBeVisible();

  // Packs added on the phone in the meantime appear as well.
  await callApiAs(baseURL, friends.marina.username, 'POST', '/stickers/packs', { title: 'С телефона' });
  await openPanel(marina);
  await expect(marina.getByText('С телефона')).toBeVisible();
});

test('a tap next to the emoji panel closes it, and still reaches the message underneath', async ({
  browser,
}) => {
  const { marina } = await openFriends(browser);
  await openPanel(marina);
  await expect(marina.getByRole('button', { name: '😀', exact: true })).toBeVisible();
  await timeline(marina).getByText('Привет!').tap();
  await expect(marina.getByRole('menuitem', { name: 'Ответить' })).toBeVisible();
  await expect(marina.getByRole('button', { name: '😀', exact: true })).toBeHidden();
});

test('a wide window that the first GIFs do not fill loads more of them', async ({ browser }) => {
  const { igor } = await openFriends(browser);
  await openPanel(igor);
  await igor.getByRole('tab', { name: 'GIF' }).click();
  await expect(igor.getByRole('button', { name: 'Пока', exact: true })).toBeVisible();
});

test('the emoji panel opens offline, and requests GIFs again once the connection is back', async ({
  browser,
}) => {
  const { marina } = await openFriends(browser);
  await marina.evaluate(() => navigator.serviceWorker.ready); // it has cached all files of the app by then
  await marina.context().setOffline(true);
  await openPanel(marina);
  await expect(marina.getByRole('button', { name: '😀', exact: true })).toBeVisible();
  await marina.getByRole('tab', { name: 'GIF' }).click();
  await expect(marina.getByText('Не удалось загрузить — нажмите, чтобы повторить')).toBeVisible();
  await marina.context().setOffline(false);
  await expect(marina.getByRole('button', { name: 'Ура', exact: true })).toBeVisible();
});
