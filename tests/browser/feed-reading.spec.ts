import { type Browser, expect } from '@playwright/test';
import { callApiAs, createUser, sendMessagesAs } from './control.ts';
import { signIn, waitUntilStable } from './people.ts';
import { test } from './test.ts';
import { createFinger } from './touch.ts';
import { openWindow } from './windows.ts';

/** Opens the feed of a new user with this many posts, on a phone. */
async function openFeed(browser: Browser, postCount: number) {
  const { baseURL } = test.info().project.use;
  const [reader, writer] = await Promise.all([createUser(baseURL), createUser(baseURL)]);
  await callApiAs(baseURL, writer.username, 'POST', `/contacts/${reader.userId}`);
  await callApiAs(baseURL, reader.username, 'POST', '/spaces', {});
  const feed = await callApiAs<{ conversationId: string }>(baseURL, writer.username, 'POST', '/feed/my', {});
  const publishPosts = (from: number, to: number) =>
    sendMessagesAs(
      baseURL,
      writer.username,
      feed.conversationId,
      Array.from({ length: to - from + 1 }, (_, index) => `Запись ${from + index}.`),
    );
  await publishPosts(1, postCount);

  const page = await openWindow(browser, {
    hasTouch: true,
    isMobile: true,
    viewport: { width: 390, height: 844 },
  });
  await signIn(page, reader.email, reader.password);
  await page.goto('/feed');
  const card = (number: number) => page.getByRole('article').filter({ hasText: `Запись ${number}.` });
  await expect(card(postCount)).toBeInViewport();
  return { page, card, publishPosts };
}

test('the feed returns to its position after a search and after rotating the phone', async ({ browser }) => {
  const { page, card } = await openFeed(browser, 30);
  const finger = await createFinger(page);
  await expect(async () => {
    await finger.swipe({ x: 200, y: 650 }, { x: 200, y: 250 });
    await expect(card(10)).toBeInViewport({ timeout: 300 });
  }).toPass();
  const readPosition = () => waitUntilStable(() => card(10).boundingBox());
  const position = await readPosition();
  await page.getByRole('button', { name: 'Поиск', exact: true }).tap();
  await page.getByRole('button', { name: 'Закрыть поиск' }).tap();
  expect(await readPosition()).toEqual(position);
  await page.setViewportSize({ width: 844, height: 390 });
  await expect(card(30)).toBeInViewport();
  await page.setViewportSize({ width: 390, height: 844 });
  expect(await readPosition()).toEqual(position);
});

test('new posts are counted without moving the feed, and swiping switches between feeds', async ({
  browser,
}) => {
  const { page, card, publishPosts } = await openFeed(browser, 14);
  const finger = await createFinger(page);
  await expect(async () => {
    await finger.swipe({ x: 200, y: 650 }, { x: 200, y: 250 });
    await expect(card(8)).toBeInViewport({ timeout: 300 });
  }).toPass();
  const positionBefore = await waitUntilStable(() => card(8).boundingBox());

  await publishPosts(15, 17);
  const newPostsButton = page.getByRole('button', { name: 'Наверх, к новым записям' });
  await expect(newPostsButton).toContainText('3');
  expect(await card(8).boundingBox()).toEqual(positionBefore);
  await newPostsButton.tap();
  await expect(card(17)).toBeInViewport({ ratio: 1 });
  await expect(newPostsButton).toHaveCount(0);

  // Twice, because the feeds must still respond to touch after they have moved.
  const tab = (name: string) => page.getByRole('tab', { name, exact: true });
  for (let round = 0; round < 2; round++) {
    await finger.swipe({ x: 330, y: 500 }, { x: 100, y: 504 });
    await expect(tab('Все')).toHaveAttribute('aria-selected', 'false');
    await expect(card(17)).not.toBeInViewport();
    await finger.swipe({ x: 60, y: 500 }, { x: 300, y: 504 });
    await expect(tab('Все')).toHaveAttribute('aria-selected', 'true');
    await expect(card(17)).toBeInViewport({ ratio: 1 });
  }
});
