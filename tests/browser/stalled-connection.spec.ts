import { expect, type Page } from '@playwright/test';
import { chatRow, composer, openFriends, openPollForm, send, signIn, timeline } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

const findMessage = (page: Page, text: string) => timeline(page).getByText(text, { exact: true });

async function chooseMenuItem(page: Page, text: string, item: string) {
  await findMessage(page, text).last().click({ button: 'right' });
  await page.getByRole('menuitem', { name: item, exact: true }).click();
}

test('changes made on a stalled connection reach all users after a reload', async ({ browser }) => {
  const { igor, marina, friends } = await openFriends(browser);
  for (const text of ['Встреча в пять', 'Ой, не сюда']) await send(igor, text);
  await composer(marina).pressSequentially('Как скажешь');
  await marina.getByRole('button', { name: 'Отправить' }).tap();
  await openPollForm(marina);
  await marina.getByPlaceholder('Текст вопроса').fill('Куда едем?');
  await marina.getByLabel('Ответ 1', { exact: true }).fill('На озеро');
  await marina.getByLabel('Ответ 2', { exact: true }).fill('В горы');
  await marina.getByRole('button', { name: 'Создать' }).tap();
  await expect(timeline(igor).getByRole('radio', { name: /В горы/ })).toBeVisible();
  await expect(timeline(igor).getByLabel('Отправляется')).toHaveCount(0);
  const phone = await openWindow(browser, { hasTouch: true, viewport: { width: 390, height: 844 } });
  await signIn(phone, friends.igor.email, friends.igor.password);
  await chatRow(phone, 'Марина Ветрова').tap();

  await igor.route(/\/messages\/[^/?]+/, () => {}); // never responds
  await timeline(igor)
    .getByRole('radio', { name: /В горы/ })
    .click();
  await findMessage(igor, 'Как скажешь').click({ button: 'right' });
  await igor.getByRole('button', { name: 'Реакция 🔥', exact: true }).click();
  await chooseMenuItem(igor, 'Ой, не сюда', 'Удалить');
  await igor
    .getByRole('button', { name: /Удалить/ })
    .last()
    .click();
  await expect(findMessage(igor, 'Ой, не сюда')).toHaveCount(0); // the other messages move
  await chooseMenuItem(igor, 'Встреча в пять', 'Изменить');
  await expect(composer(igor)).toHaveText('Встреча в пять');
  await expect(composer(igor)).toBeFocused();
  await composer(igor).fill('Встреча в шесть');
  await igor.keyboard.press('Enter');
  await expect(findMessage(igor, 'Встреча в шесть')).toBeVisible();
  await igor.reload({ waitUntil: 'commit' });
  await igor.unrouteAll(); // only now, because it lets pending requests continue
  await chatRow(igor, 'Марина Ветрова').click();
  for (const page of [igor, marina, phone]) {
    await expect(findMessage(page, 'Встреча в шесть')).toBeVisible();
    await expect(findMessage(page, 'Ой, не сюда')).toHaveCount(0);
    await expect(timeline(page).getByRole('button', { name: 'Реакция 🔥, 1' })).toBeVisible();
    await expect(timeline(page).getByText('· 1 голос')).toBeVisible();
  }
});
