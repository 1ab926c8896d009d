import { expect, type Page } from '@playwright/test';
import { callApiAs, moveClock } from './control.ts';
import { composer, openFriends } from './people.ts';
import { test } from './test.ts';
import { createFinger } from './touch.ts';

/** Writes a message, and opens the menu of the send button with a long press. */
async function openSendMenu(page: Page, text: string) {
  await composer(page).pressSequentially(text);
  const sendButton = page.getByRole('button', { name: 'Отправить', exact: true });
  await sendButton.tap({ trial: true }); // waits until it has slid in
  const { x, y } = (await sendButton.boundingBox())!;
  await (await createFinger(page)).hold({ x: x + 18, y: y + 18 });
}

async function openScheduleSheet(page: Page, text: string) {
  await openSendMenu(page, text);
  await page.getByRole('menuitem', { name: 'Отправить позже' }).tap();
}

test('a suggested time stays selected, even if the minute wheel passes the full hour on the way there', async ({
  browser,
}) => {
  const { marina } = await openFriends(browser);
  await openScheduleSheet(marina, 'Пора!');
  const minutes = marina.getByRole('slider', { name: 'Минуты' });
  await minutes.focus();
  // From 50, the wheel takes the shorter way to 0, past the full hour.
  for (let minute = Number(await minutes.getAttribute('aria-valuetext')); minute < 50; minute += 1) {
    await marina.keyboard.press('ArrowDown');
  }
  await marina.getByRole('radio', { name: 'Завтра в 9:00' }).tap();
  await marina.waitForTimeout(1500); // the wheel turns there and stops
  await expect(marina.getByRole('button', { name: 'Отправить завтра в 09:00' })).toBeVisible();
});

test('a right-click on the send button opens the same menu as a long press', async ({ browser }) => {
  const { igor } = await openFriends(browser);
  await composer(igor).pressSequentially('Не забудь ключи');
  const sendButton = igor.getByRole('button', { name: 'Отправить', exact: true });
  await sendButton.click({ button: 'right' });
  const { x, width } = (await igor.getByRole('menu').boundingBox())!;
  expect(x + width).toBeGreaterThan((await sendButton.boundingBox())!.x);
  await igor.keyboard.press('Escape');
  await igor.setViewportSize({ width: 360, height: 700 }); // too narrow for the suggested times
  await sendButton.click({ button: 'right' });
  await igor.getByRole('menuitem', { name: 'Отправить позже' }).click();
  const sheet = igor.getByRole('dialog', { name: 'Отправить позже' });
  await sheet.getByRole('button', { name: 'Вправо' }).click(); // a mouse cannot drag the suggested times
});

test('a scheduled message is sent once, on time, and disappears from the list', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina, friends } = await openFriends(browser);
  await openScheduleSheet(marina, 'Не забудь ключи');
  await marina.getByRole('button', { name: /^Отправить (сегодня|завтра) в/ }).tap();
  await expect(marina.getByText(/^Сообщение будет отправлено/)).toBeVisible();
  await expect(composer(marina)).toHaveText('');

  await marina.getByRole('button', { name: 'Отложенные сообщения' }).tap();
  const row = marina.getByRole('button', { name: /Не забудь ключи/ });
  await expect(row).toHaveCount(1);

  // Another device of the user moves it to an earlier time.
  const callApi = <Result>(method: string, path: string, body?: object) =>
    callApiAs<Result>(baseURL, friends.marina.username, method, path, body);
  const summary = await callApi<{ countsByConversation: object }>('GET', '/scheduled-messages/summary');
  const path = `/conversations/${Object.keys(summary.countsByConversation)[0]}/scheduled-messages`;
  const { scheduled } = await callApi<{ scheduled: { id: string }[] }>('GET', path);
  const { now } = await moveClock(baseURL, 0); // only reads the server's clock
  const earlierTime = new Date(Date.parse(now) + 90_000).toISOString();
  await callApi('PATCH', `${path}/${scheduled[0]!.id}`, { trigger: 'AT_TIME', scheduledAt: earlierTime });

  await moveClock(baseURL, 2 * 60_000);
  // The list closes once it is empty, which leads back to the chat.
  for (const page of [igor, marina]) {
    await expect(page.getByRole('log').getByText('Не забудь ключи')).toHaveCount(1);
  }
  await expect(marina.getByRole('button', { name: 'Отложенные сообщения' })).toHaveCount(0);
});

test('the list of scheduled messages keeps its drafts, and stays open for them after its last message is deleted', async ({
  browser,
}) => {
  const { marina } = await openFriends(browser);
  await openScheduleSheet(marina, 'Не забудь ключи');
  await marina.getByRole('button', { name: /^Отправить (сегодня|завтра) в/ }).tap();
  await marina.getByRole('button', { name: 'Отложенные сообщения' }).tap();
  const field = marina.getByRole('textbox', { name: 'Сообщение' }).last();
  await field.fill('И зонт');
  await marina.getByRole('button', { name: 'Эмодзи', exact: true }).tap();
  await expect(marina.getByPlaceholder('Поиск эмодзи')).toBeVisible();
  await marina.keyboard.press('Escape');
  await expect(marina.getByPlaceholder('Поиск эмодзи')).toHaveCount(0);
  const row = marina.getByRole('button', { name: /Не забудь ключи/ });
  await row.tap();
  await marina.getByRole('menuitem', { name: 'Редактировать' }).tap();
  await marina.keyboard.type(' и шарф');
  // Neither draft is lost, whichever way the user leaves.
  await marina.getByRole('button', { name: 'Назад' }).last().tap();
  await marina.getByRole('button', { name: 'Отложенные сообщения' }).tap();
  await expect(field).toHaveValue('Не забудь ключи и шарф');
  await marina.reload();
  await expect(field).toHaveValue('Не забудь ключи и шарф');
  await marina.getByRole('button', { name: 'Отменить изменение' }).tap();
  await expect(field).toHaveValue('И зонт');

  await row.tap();
  await marina.getByRole('menuitem', { name: 'Удалить' }).tap();
  await marina.getByRole('button', { name: 'Удалить', exact: true }).tap();
  await expect(marina.getByText('Здесь пока пусто')).toBeVisible();
  await marina.waitForTimeout(1500); // by then, an empty list without drafts would have closed
  await expect(field).toHaveValue('И зонт');
  await marina.getByRole('button', { name: 'Назад' }).last().tap();
  await marina.getByRole('button', { name: /Игорь Соколов/ }).tap();
  await marina.getByRole('button', { name: 'Отложенные сообщения' }).tap();
  await expect(field).toHaveValue('И зонт');
  await expect(marina.getByText('Здесь пока пусто')).toBeVisible();
});

test('a message to send once the recipient is online cannot be scheduled twice on a slow connection', async ({
  browser,
}) => {
  const { igor, marina } = await openFriends(browser);
  await openSendMenu(marina, 'Ты тут?');
  await marina.route(/scheduled-messages/, async (route) => {
    await marina.waitForTimeout(1500);
    await route.continue();
  });
  const item = marina.getByRole('menuitem', { name: 'Когда будет в сети' });
  await item.tap();
  await expect(item).toBeDisabled();
  await expect(item).toBeHidden();
  await expect(composer(marina)).toHaveText('');
  await expect(igor.getByRole('log').getByText('Ты тут?')).toHaveCount(1);
});

test('scheduled messages stay accessible in a chat to which the user can no longer write', async ({
  browser,
  baseURL,
}) => {
  const { marina, friends } = await openFriends(browser);
  await openScheduleSheet(marina, 'Не забудь ключи');
  await marina.getByRole('button', { name: /^Отправить (сегодня|завтра) в/ }).tap();
  await expect(composer(marina)).toHaveText('');
  await callApiAs(baseURL, friends.marina.username, 'POST', `/blocks/${friends.igor.userId}`);
  await marina.reload();
  await expect(marina.getByRole('button', { name: 'Разблокировать' })).toBeVisible();
  await marina.getByRole('button', { name: 'Отложенные сообщения' }).tap();
  await expect(marina.getByRole('button', { name: /Не забудь ключи/ })).toBeVisible();
});

test('a long press on the send button opens its menu instead of sending the message, even on a busy page', async ({
  browser,
}) => {
  const { marina } = await openFriends(browser);
  await marina.evaluate(() => {
    const blockThread = () => {
      const end = performance.now() + 900;
      while (performance.now() < end);
    };
    addEventListener('touchstart', () => setTimeout(blockThread, 100), { capture: true });
  });
  await openSendMenu(marina, 'Не забудь ключи');
  await expect(marina.getByRole('menuitem', { name: 'Отправить позже' })).toBeVisible();
});
