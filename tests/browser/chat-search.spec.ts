import { expect } from '@playwright/test';
import { callApiAs, createUser, sendMessagesAs } from './control.ts';
import { chatRow, composer, createGroup, openAs, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true };

for (const [name, options] of Object.entries({ wide: WIDE, phone: PHONE })) {
  test(`search finds a word in the whole history, and leaves the chat as it was (${name})`, async ({
    browser,
    baseURL,
  }) => {
    const [reader, writer] = await Promise.all([createUser(baseURL), createUser(baseURL)]);
    const texts = Array.from({ length: 130 }, (_, index) => `Сообщение ${index + 1}`);
    for (const index of [2, 60, 120]) texts[index] = `Поедем на дачу №${index} #лето`;
    await sendMessagesAs(baseURL, writer.username, reader.username, texts);
    const page = await openWindow(browser, options);
    await signIn(page, reader.email, reader.password);
    await chatRow(page, writer.displayName).click();
    const timeline = page.getByRole('log');
    const findInTimeline = (index: number) => timeline.getByText(`дачу №${index}`);
    await page.getByRole('button', { name: /К последнему сообщению/ }).click();
    await expect(timeline.getByText('Сообщение 130')).toBeInViewport();
    await composer(page).pressSequentially('Недописанное');

    // A hashtag lists all messages that contain it.
    await findInTimeline(120).locator('..').getByText('#лето').click();
    const field = page.getByPlaceholder('Поиск по чату');
    await expect(field).toHaveValue('#лето');
    await expect(page.getByText('1 из 3', { exact: true })).toBeVisible();
    await page.getByRole('button', { name: /дачу №2/ }).click();
    await expect(findInTimeline(2)).toBeInViewport();
    await expect(page.getByText('3 из 3')).toBeVisible();

    // Steps through the matches of a word, wrapping around at the end.
    await field.fill('ДАЧУ');
    await expect(findInTimeline(120)).toBeInViewport();
    for (const index of [60, 2, 120]) {
      await page.getByRole('button', { name: 'Предыдущее' }).click();
      await expect(findInTimeline(index)).toBeInViewport();
    }
    await field.fill('нет такого');
    await expect(page.getByText('Ничего не найдено')).toBeVisible();

    if (name === 'wide') await field.press('Escape');
    else await page.getByRole('button', { name: 'Закрыть поиск' }).click();
    await expect(field).toHaveCount(0);
    await expect(composer(page)).toHaveText('Недописанное');
    await expect(findInTimeline(120)).toBeInViewport();
  });

  test(`a search started from the page of a channel can be typed into at once (${name})`, async ({
    browser,
  }) => {
    const page = await openAs(browser, 'marina_v', options);
    await chatRow(page, 'Тропы рядом').click();
    for (const query of ['облака', 'тропа']) {
      await page.getByRole('button', { name: /^Тропы рядом.*подписчик/ }).click();
      await page.getByRole('button', { name: 'Найти' }).last().click(); // the page opened before is still in the stack
      const field = page.getByPlaceholder('Поиск по каналу');
      await expect(field).toBeFocused();
      await page.keyboard.type(query);
      await expect(field).toHaveValue(query);
      await page.keyboard.press('Escape');
    }
  });
}

test('search results name senders who have left the group', async ({ browser, baseURL }) => {
  const { igor, marina, groupId } = await createGroup(baseURL);
  const messageId = await sendMessagesAs(baseURL, marina.username, groupId, ['Верну палатку весной']);
  await callApiAs(baseURL, igor.username, 'POST', `/conversations/${groupId}/read`, { messageId });
  await sendMessagesAs(baseURL, igor.username, groupId, [
    ...Array(60).fill('Жду'),
    'Где палатка? Верни палатку!',
  ]);
  await callApiAs(baseURL, igor.username, 'DELETE', `/conversations/${groupId}/members/${marina.userId}`);
  const page = await openWindow(browser, WIDE);
  await signIn(page, igor.email, igor.password);
  await chatRow(page, 'Группа').click();
  await page.getByRole('button', { name: 'Меню чата' }).click();
  await page.getByRole('menuitem', { name: 'Поиск' }).click();
  await page.getByPlaceholder('Поиск по чату').fill('палатку');
  await page.getByRole('button', { name: 'Списком' }).click();
  await expect(page.getByRole('button', { name: /Марина Ветрова.*Верну палатку/ })).toBeVisible();
});
