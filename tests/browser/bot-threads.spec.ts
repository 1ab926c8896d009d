import { expect, type Page } from '@playwright/test';
import { chatRow, startBot, timeline, WIDE } from './people.ts';
import { test } from './test.ts';
import { createFinger } from './touch.ts';

const tab = (page: Page, name: string) => page.getByRole('tab', { name });

async function write(page: Page, text: string) {
  await page.getByRole('textbox', { name: /^(Крикните что-нибудь|Сообщение)$/ }).click();
  await page.keyboard.type(text);
  await page.getByRole('button', { name: 'Отправить', exact: true }).click();
}

test.describe('in a wide window', () => {
  test.use(WIDE);

  test('first messages create threads, which stay separate when listed beside the messages and after a reload', async ({
    page,
  }) => {
    await startBot(page, 'echo_demo_bot', 'Эхо');
    for (const text of ['Дача летом', 'Лыжи зимой']) {
      await write(page, text);
      await expect(tab(page, text)).toBeVisible();
    }
    await tab(page, 'Дача летом').click();
    await expect(timeline(page)).not.toContainText('Лыжи зимой');
    await write(page, 'Купить гвозди');
    // The bot replies in the same thread.
    await expect(timeline(page).getByText('Купить гвозди')).toHaveCount(2);

    await page.getByRole('button', { name: 'Показывать темы слева' }).click();
    await page.reload();
    await chatRow(page, 'Эхо').click();
    await expect(page.getByRole('button', { name: 'Показывать темы сверху' })).toBeVisible();
    await tab(page, 'Лыжи зимой').click();
    await expect(timeline(page)).toContainText('Лыжи зимой');
    await expect(timeline(page)).not.toContainText('Купить гвозди');
    await tab(page, 'Дача летом').click();
    await expect(timeline(page).getByText('Купить гвозди')).toHaveCount(2);
  });

  test('a first message whose thread was not created before a reload is sent once, without a thread, ahead of later messages', async ({
    page,
  }) => {
    await startBot(page, 'echo_demo_bot', 'Эхо');
    await expect(timeline(page)).toContainText('Ау!');
    const threadRequests = '**/threads?*';
    const holdRequest = () => {};
    await page.route(threadRequests, (route) =>
      route.request().method() === 'POST' ? holdRequest() : route.continue(),
    );
    await write(page, 'Сначала это');
    await write(page, '/потом то');
    await expect(timeline(page).getByLabel('Отправляется')).toHaveCount(2);
    await page.reload();
    await page.unroute(threadRequests);
    await chatRow(page, 'Эхо').click();
    // The bot echoes each message.
    for (const text of ['Сначала это', '/потом то'])
      await expect(timeline(page).getByText(text)).toHaveCount(2);
    await expect(timeline(page)).toHaveText(/Сначала это.*\/потом то/s);
    await expect(tab(page, 'Сначала это')).toHaveCount(0);
  });
});

test.describe('on a phone', () => {
  test.use({ hasTouch: true });

  test('the tab of a thread stays in view when a message moves it', async ({ page }) => {
    await startBot(page, 'echo_demo_bot', 'Эхо');
    const titles = ['Дача летом', 'Лыжи зимой', 'Сад весной', 'Пруд осенью'];
    for (const title of titles) {
      await write(page, title);
      await expect(tab(page, title)).toBeVisible();
    }
    await tab(page, titles[0]!).tap();
    await write(page, 'Купить гвозди');
    await expect(timeline(page).getByText('Купить гвозди')).toHaveCount(2); // with the bot's reply
    await expect(tab(page, titles[0]!)).toBeInViewport({ ratio: 1 });
  });

  test('threads are found by their messages, renamed, and deleted with all their messages', async ({
    page,
  }) => {
    await startBot(page, 'yard_weather_bot', 'Погода во дворе');
    for (const text of ['Дача летом', 'Лыжи зимой']) {
      await write(page, text);
      await expect(timeline(page)).toContainText(`${text} создана`);
    }
    const row = (name: RegExp) => page.getByRole('dialog').getByRole('button', { name });
    await page.getByRole('button', { name: 'Темы' }).tap();
    const box = (await row(/Дача летом/).boundingBox())!;
    await (await createFinger(page)).hold({ x: box.x + 60, y: box.y + 20 });
    await page.getByRole('menuitem', { name: 'Переименовать' }).tap();
    const title = page.getByRole('textbox', { name: 'Название темы' });
    await expect(title).toBeFocused();
    await title.fill('Огород');
    await page.keyboard.press('Enter');

    await page.getByPlaceholder('Поиск по темам и сообщениям').fill('летом');
    await expect(row(/Лыжи зимой/)).toHaveCount(0);
    await row(/Огород.*Дача летом/s).tap();
    await expect(timeline(page)).toContainText('Дача летом');
    await expect(timeline(page)).not.toContainText('Лыжи зимой');

    await page.getByRole('button', { name: 'Темы' }).tap();
    await page.getByRole('button', { name: 'Действия с темой' }).tap();
    await page.getByRole('menuitem', { name: 'Удалить' }).tap();
    await page.getByRole('button', { name: 'Удалить', exact: true }).tap();
    await expect(page.getByText('Ничего не нашли')).toBeVisible();
    await page.getByRole('button', { name: 'Закрыть', exact: true }).tap();
    await expect(timeline(page)).toContainText('Лыжи зимой');
    await expect(timeline(page)).not.toContainText('Дача летом');
  });
});
