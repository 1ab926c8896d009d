import { expect, type Page } from '@playwright/test';
import { callApiAs, createUser, getMailedCode } from './control.ts';
import { chatRow, openAs, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { createFinger } from './touch.ts';
import { openWindow } from './windows.ts';

const STUDIO = 'Студия «Север»';
const CODE_WORD = 'полярная звезда';

const spaceTab = (page: Page) => page.getByRole('tab', { name: STUDIO });

async function joinStudio(baseURL: string | undefined, username: string) {
  const spaces = await callApiAs<{ id: string; myRole: string }[]>(baseURL, 'marina_v', 'GET', '/spaces');
  const { id } = spaces.find(({ myRole }) => myRole === 'OWNER')!;
  const { token } = await callApiAs<{ token: string }>(
    baseURL,
    'marina_v',
    'GET',
    `/spaces/${id}/invite-link`,
  );
  await callApiAs(baseURL, username, 'POST', `/space-invite-links/${token}/accept`);
}

test('a space hidden on a device disappears there, and the code word reveals it until the app is closed', async ({
  browser,
  baseURL,
}) => {
  const person = await createUser(baseURL, { displayName: 'Анна Белова' });
  await joinStudio(baseURL, person.username);
  const [laptop, phone] = await Promise.all([
    openWindow(browser, WIDE),
    openWindow(browser, { hasTouch: true, serviceWorkers: 'allow' }),
  ]);
  for (const page of [laptop, phone]) await signIn(page, person.email, person.password);
  await spaceTab(phone).tap();
  await chatRow(phone, 'Планы съёмок').tap();
  await expect(phone).toHaveURL(/\/chats\/./);
  const chatAddress = phone.url();

  await laptop.goto('/profile/spaces');
  await laptop.getByRole('button', { name: 'Видимость на устройствах' }).last().click();
  const phoneRow = laptop
    .locator('div')
    .filter({ has: laptop.getByRole('switch'), hasText: 'Веб' })
    .last();
  await phoneRow.getByRole('switch').click();
  await laptop.getByRole('textbox', { name: 'Кодовое слово' }).fill(CODE_WORD);
  const saveButton = laptop.getByRole('button', { name: 'Сохранить изменения · 1 устройство' });
  await saveButton.click();
  const codeField = laptop.getByRole('textbox', { name: 'Код из письма' });
  await expect(codeField).toBeFocused();
  await laptop.keyboard.press('Escape');
  await saveButton.click();
  await expect(codeField).toBeFocused(); // the code that was already sent is still valid
  const code = await getMailedCode(baseURL, person.email);
  const wrongCode = code === '000000' ? '000001' : '000000';
  await codeField.pressSequentially(wrongCode);
  await expect(laptop.getByText('Неверный код. Осталось попыток: 4')).toBeVisible();
  await expect(codeField).toHaveValue('');
  await codeField.pressSequentially(code);
  await expect(laptop.getByText('Готово')).toBeVisible();

  await expect(phone).toHaveURL(/\/chats$/);
  await expect(spaceTab(phone)).toHaveCount(0);
  await phone.goto(chatAddress);
  await expect(phone.getByText('Не удалось загрузить чат')).toBeVisible();

  await phone.goto('/profile/spaces');
  const revealStudio = async () => {
    await phone.getByPlaceholder('Поиск пространств').fill(CODE_WORD);
    await expect(phone.getByRole('button', { name: STUDIO })).toBeVisible();
  };
  await revealStudio();
  const secondTab = await phone.context().newPage();
  await secondTab.goto('/chats');
  await expect(spaceTab(secondTab)).toBeVisible();
  await phone.getByRole('button', { name: 'Скрыть', exact: true }).tap();
  await expect(phone.getByRole('button', { name: STUDIO })).toHaveCount(0);
  await expect(spaceTab(secondTab)).toHaveCount(0);
  await secondTab.close();

  await revealStudio();
  await phone.goto('/chats'); // starts the app again
  await expect(chatRow(phone, 'Уведомления').first()).toBeVisible();
  await expect(spaceTab(phone)).toHaveCount(0);
  await phone.goto('/profile/spaces');
  await revealStudio();
  await phone.evaluate(() => navigator.serviceWorker.ready);
  await phone.context().setOffline(true);
  await phone.goto('/chats');
  await expect(chatRow(phone, 'Уведомления').first()).toBeVisible();
  await expect(spaceTab(phone)).toHaveCount(0);
});

test('spaces can be reordered by dragging, and move back if the order cannot be saved', async ({
  browser,
}) => {
  const page = await openAs(browser, 'timur_a', { hasTouch: true });
  await page.goto('/profile/spaces');
  const rows = page.getByRole('button', { name: /участник/ });
  await expect(rows).toHaveCount(3);
  const initialOrder = await rows.allInnerTexts();
  const newOrder = [initialOrder[1], initialOrder[0], initialOrder[2]];
  const dragFirstDown = async () => {
    const { x, y, width, height } = (await page.getByLabel('Переместить').first().boundingBox())!;
    const handle = { x: x + width / 2, y: y + height / 2 };
    await (await createFinger(page)).swipe(handle, { ...handle, y: handle.y + height });
  };

  await page.context().setOffline(true);
  await dragFirstDown();
  await expect(page.getByText('Не удалось изменить порядок')).toBeVisible();
  await page.getByRole('button', { name: 'ОК', exact: true }).tap();
  await expect.poll(() => rows.allInnerTexts()).toEqual(initialOrder);
  await page.context().setOffline(false);

  await dragFirstDown();
  await expect.poll(() => rows.allInnerTexts()).toEqual(newOrder);
  await page.reload();
  await expect.poll(() => rows.allInnerTexts()).toEqual(newOrder);
});
