import { expect } from '@playwright/test';
import { newPerson, say } from './control.ts';
import { chatRow, signIn } from './people.ts';
import { test } from './test.ts';
import { SURROUNDINGS, setInFront, standIn, surroundingsOf } from './walks/stand-ins.ts';

test('notifications of two chats lead to each of them, also to one that lies below the other', async ({
  page,
  baseURL,
}) => {
  const [anna, igor, marina] = await Promise.all([
    newPerson(baseURL),
    newPerson(baseURL),
    newPerson(baseURL),
  ]);
  for (const friend of [igor, marina]) await say(baseURL, friend.username, anna.username, ['Привет']);
  await page.addInitScript(standIn, SURROUNDINGS);
  await signIn(page, anna.email, anna.password);
  await expect(chatRow(page, igor.displayName)).toBeVisible();
  const notifications = async () => (await surroundingsOf(page)).notifications.join();
  for (const [friend, text] of [
    [igor, 'Первое'],
    [marina, 'Второе'],
    [igor, 'Третье'],
  ] as const) {
    await setInFront(page, false);
    await say(baseURL, friend.username, anna.username, [text]);
    await expect.poll(notifications).toContain(text);
    await setInFront(page, true, text);
    const message = page.getByRole('log').last().getByText(text, { exact: true });
    await expect(message).toBeInViewport();
    await expect.poll(() => message.evaluate((element) => element.checkVisibility())).toBe(true);
    await page.waitForTimeout(900); // another press right away would count as a slip
  }
});
