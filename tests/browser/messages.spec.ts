import { expect, type Page } from '@playwright/test';
import {
  chatRow,
  composer,
  createGroup,
  openAs,
  openFriends,
  send,
  signIn,
  timeline,
  WIDE,
} from './people.ts';
import { test } from './test.ts';

const message = (page: Page, text: string) => timeline(page).getByText(text, { exact: true }).last();

/** Sends a text, and waits until the server has responded and the message has stopped moving. */
async function sendAndWait(page: Page, text: string) {
  await send(page, text);
  // A checkbox replaces the brackets, and a name the mention.
  const displayedText = text.replace('[] ', '').replace('@sonya_klim', 'Соня Климова');
  await timeline(page).getByText(displayedText).last().hover();
  await expect(timeline(page).getByLabel('Отправляется')).toHaveCount(0);
}

async function chooseMenuItem(page: Page, text: string, item: string) {
  await message(page, text).click({ button: 'right' });
  await page.getByRole('menuitem', { name: item, exact: true }).click();
}

test('a reaction is added, replaced and removed', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await sendAndWait(igor, 'Как тебе идея?');
  const react = async (emoji: string) => {
    await message(marina, 'Как тебе идея?').tap();
    await marina.getByRole('button', { name: `Реакция ${emoji}`, exact: true }).tap();
  };
  const findReaction = (emoji: string) => timeline(igor).getByRole('button', { name: `Реакция ${emoji}, 1` });
  await react('🔥');
  await expect(findReaction('🔥')).toBeVisible();
  await react('❤️');
  await expect(findReaction('❤️')).toBeVisible();
  await expect(findReaction('🔥')).toHaveCount(0);
  await react('❤️');
  await expect(findReaction('❤️')).toHaveCount(0);
});

test('a reaction picked from the full list also plays its burst once for the other user', async ({
  browser,
}) => {
  const { igor, marina } = await openFriends(browser);
  await sendAndWait(igor, 'Мы едем!');
  await message(marina, 'Мы едем!').tap();
  await marina.getByRole('button', { name: 'Все реакции' }).tap();
  await marina.getByLabel('Поиск реакций').fill('огонь');
  // One is in the quick row.
  await expect(marina.getByRole('button', { name: 'Реакция 🔥', exact: true })).toHaveCount(2);
  await marina.getByLabel('Поиск реакций').fill('праздник');
  await marina.getByRole('button', { name: 'Реакция 🎉', exact: true }).tap();
  const burstStars = timeline(igor).getByText('✳');
  await expect(burstStars).toHaveCount(3);
  await expect(burstStars).toHaveCount(0);
  await message(igor, 'Привет!').hover();
  await igor.mouse.wheel(0, -200);
  await igor.waitForTimeout(1000); // by then, a burst would be playing
  await expect(burstStars).toHaveCount(0);
  await expect(timeline(igor).getByRole('button', { name: 'Реакция 🎉, 1' }).getByRole('img')).toBeVisible();
});

test('selected words can be quoted', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await sendAndWait(igor, 'Берём палатку и котелок');
  // From now on the row stays the same.
  await expect(timeline(igor).getByLabel(/^(Отправлено|Прочитано)$/)).toBeVisible();
  await message(igor, 'Берём палатку и котелок').hover(); // a new message first slides into place
  const textBox = await message(igor, 'Берём палатку и котелок').boundingBox();
  await igor.mouse.move(textBox!.x, textBox!.y + 10);
  await igor.mouse.down();
  await igor.mouse.move(textBox!.x + 50, textBox!.y + 10, { steps: 4 });
  await igor.mouse.up();
  await igor.mouse.click(textBox!.x + 10, textBox!.y + 10, { button: 'right' });
  await igor.getByRole('menuitem', { name: 'Ответить с цитатой' }).click();
  await expect(composer(igor)).toBeFocused();
  await sendAndWait(igor, 'Она уже у меня');
  await expect(timeline(marina).getByRole('button', { name: /Ответ на сообщение.*: Берём?$/ })).toBeVisible();
});

test("selected messages are copied as a transcript and deleted, the user's own ones for everyone", async ({
  browser,
}) => {
  const { igor, marina, friends } = await openFriends(browser);
  await sendAndWait(igor, 'Свое слово');
  await expect(message(marina, 'Свое слово')).toBeVisible();
  await composer(marina).pressSequentially('Чужое слово');
  await marina.getByRole('button', { name: 'Отправить' }).tap();

  const selectBoth = async () => {
    await chooseMenuItem(igor, 'Свое слово', 'Выбрать');
    await message(igor, 'Чужое слово').click();
  };
  await selectBoth();
  await igor.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await igor.getByRole('button', { name: 'Копировать', exact: true }).click();
  await expect(igor.getByRole('button', { name: 'Отменить выбор' })).toBeHidden();
  const transcript = await igor.evaluate(() => navigator.clipboard.readText());
  expect(transcript.replace(/^\[.+?\] /gm, '')).toBe(
    `@${friends.igor.username}: Свое слово\n\n@${friends.marina.username}: Чужое слово`,
  );
  await selectBoth();
  await igor.getByRole('button', { name: 'Удалить', exact: true }).click();
  await expect(igor.getByText('Ваши сообщения удалятся у всех, чужие — только у вас.')).toBeVisible();
  await igor.getByRole('button', { name: 'Удалить', exact: true }).last().click();
  await expect(message(marina, 'Свое слово')).toHaveCount(0);
  await expect(message(igor, 'Чужое слово')).toHaveCount(0);
  await expect(message(marina, 'Чужое слово')).toBeVisible();
});

test('ticking a box in a sent list ticks it for both users', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await sendAndWait(igor, '[] купить верёвку');
  const box = (page: Page) => timeline(page).getByRole('checkbox', { name: /купить верёвку/ });
  await box(igor).click();
  await expect(box(igor)).toBeChecked();
  await expect(timeline(marina).getByText('изм.').last()).toBeVisible();
});

test('a rejected message can be edited or sent again', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  const rejection = { status: 403, json: { message: 'no' }, headers: { 'access-control-allow-origin': '*' } };
  await igor.route(/\/messages$/, (route) =>
    route.request().method() === 'POST' ? route.fulfill(rejection) : route.fallback(),
  );
  await sendAndWait(igor, 'Сначала нет');
  await sendAndWait(igor, 'Совсем нет');
  await expect(timeline(igor).getByRole('button', { name: 'Повторить' })).toHaveCount(2);
  await igor.unrouteAll();

  await chooseMenuItem(igor, 'Совсем нет', 'Изменить');
  await expect(composer(igor)).toHaveText('Совсем нет');
  const retryButton = timeline(igor).getByRole('button', { name: 'Повторить' });
  await expect(retryButton).toHaveCount(1);
  await retryButton.click();
  await expect(message(marina, 'Сначала нет')).toBeVisible();
  await expect(message(marina, 'Совсем нет')).toHaveCount(0);
});

test('a message cancelled while it is being sent disappears for both users, even if it arrives', async ({
  browser,
}) => {
  const { igor, marina } = await openFriends(browser);
  const deleteRequested = igor.waitForRequest((request) => request.method() === 'DELETE');
  const responseAllowed = Promise.withResolvers<void>();
  await igor.route(/\/messages$/, async (route) => {
    const response = await route.fetch();
    await responseAllowed.promise;
    await route.fulfill({ response });
  });
  // The event for the new message would report the delivery before the response does.
  await igor.routeWebSocket(/.*/, () => {});
  await igor.reload();
  await chatRow(igor, 'Марина Ветрова').click();
  await send(igor, 'Поторопился');
  await chooseMenuItem(igor, 'Поторопился', 'Отменить');
  responseAllowed.resolve();
  await deleteRequested;
  await expect(message(igor, 'Поторопился')).toHaveCount(0);
  await expect(message(marina, 'Поторопился')).toHaveCount(0);
});

test('the message menu fits into the window at every position, and works without a mouse', async ({
  browser,
}) => {
  const igor = await openAs(browser, 'igor_sokolov', WIDE);
  await igor.getByRole('button', { name: /Поход в Карелию/ }).click();
  await expect(timeline(igor).locator('[data-message]').first()).toBeVisible();
  const menu = igor.getByRole('menu');
  const texts = await timeline(igor).locator('[data-message]').all();
  const textBoxes = await Promise.all(texts.map((text) => text.boundingBox()));
  const visibleBoxes = textBoxes.filter((box) => box !== null && box.y > 80 && box.y < 720);
  const rowPositions = visibleBoxes.map((box) => box!.y + 5);
  // A row takes the full width, so its menu also opens at the very edges.
  for (const y of [Math.min(...rowPositions), Math.max(...rowPositions)]) {
    for (const x of [445, 860, 1270]) {
      await igor.mouse.click(x, y, { button: 'right' });
      await expect(menu).toBeVisible();
      // The menu must cover neither the chat list on the left nor the header.
      const box = (await menu.boundingBox())!;
      expect(box.x).toBeGreaterThan(440);
      expect(box.x + box.width).toBeLessThan(1280);
      expect(box.y).toBeGreaterThan(69);
      expect(box.y + box.height).toBeLessThan(800);
      await igor.keyboard.press('Escape');
      await expect(menu).toBeHidden();
    }
  }
  await timeline(igor).getByRole('button', { name: 'Меню сообщения' }).last().focus();
  await igor.keyboard.press('Enter');
  await expect(menu).toBeFocused();
  await igor.keyboard.press('ArrowDown');
  await expect(igor.getByRole('menuitem', { name: 'Ответить' })).toBeFocused();
  await igor.keyboard.press('Enter');
  await expect(composer(igor)).toBeFocused();
  await expect(igor.getByRole('button', { name: 'Не отвечать' })).toBeVisible();
});

test('a group shows who has read a message', async ({ browser }) => {
  const [igor, sonya] = await Promise.all([
    openAs(browser, 'igor_sokolov', WIDE),
    openAs(browser, 'sonya_klim'),
  ]);
  for (const page of [igor, sonya]) await page.getByRole('button', { name: /Выходные у озера/ }).click();
  await sendAndWait(igor, 'Сбор у вокзала, @sonya_klim');
  await expect(async () => {
    const toEndButton = sonya.getByRole('button', { name: /^К последнему сообщению/ });
    if (await toEndButton.isVisible()) await toEndButton.click();
    await expect(message(sonya, 'Сбор у вокзала, Соня Климова')).toBeInViewport({ timeout: 500 });
  }).toPass();
  await expect(
    timeline(igor)
      .getByLabel(/Прочитали/)
      .last(),
  ).toHaveAccessibleName(/[1-3]$/);
  await message(igor, 'Сбор у вокзала, Соня Климова').click({ button: 'right', position: { x: 5, y: 5 } });
  await igor.getByRole('menuitem', { name: 'Кто прочитал' }).click();
  await expect(igor.getByRole('menu').getByText('Соня Климова')).toBeVisible();
});

test('a group shows the number of readers only once it is known', async ({ page, baseURL }) => {
  const { igor, groupId } = await createGroup(baseURL);
  await signIn(page, igor.email, igor.password);
  await page.goto(`/chats/${groupId}`);
  await sendAndWait(page, 'Всем привет!');
  const readers = timeline(page).getByLabel(/Прочитали/);
  await expect(readers).toBeVisible();
  await page.route(/read-cursors/, (route) => route.abort());
  await page.reload();
  await expect(message(page, 'Всем привет!')).toBeVisible();
  await expect(readers).toHaveCount(0);
});
