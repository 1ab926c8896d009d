import { expect, type Locator } from '@playwright/test';
import { openAs, waitUntilStable } from './people.ts';
import { test } from './test.ts';

const button = (card: Locator, name: string) => card.getByRole('button', { name, exact: true });

/**
 * Returns how many lines of a card's text are hidden behind its photos, and whether the text below the photos
 * uses their width.
 */
const measureLayout = (card: Locator) =>
  card.evaluate((element) => {
    const text = element.querySelector('[data-message]')!;
    const photoBoxes = [...text.querySelectorAll('[aria-label="Фото"]')].map((photo) =>
      photo.getBoundingClientRect(),
    );
    const photoColumn = {
      left: photoBoxes[0]!.left,
      bottom: Math.max(...photoBoxes.map(({ bottom }) => bottom)),
    };
    const range = document.createRange();
    range.selectNodeContents(text);
    // Anything higher than a line is a photo or a container.
    const lines = [...range.getClientRects()].filter(({ height }) => height > 0 && height < 30);
    const linesBelow = lines.filter(({ top }) => top >= photoColumn.bottom);
    const hiddenLines = lines.filter(
      ({ top, right }) => top < photoColumn.bottom && right > photoColumn.left + 1,
    );
    return {
      hiddenLines: hiddenLines.length,
      usesFullWidth: linesBelow.some(({ right }) => right > photoColumn.left),
    };
  });

test('a long text expands beside its photos and continues below them, then collapses again', async ({
  browser,
}) => {
  const marina = await openAs(browser, 'marina_v', { viewport: { width: 390, height: 844 } });
  await marina.goto('/feed');
  const card = marina.getByRole('article').filter({ hasText: 'Ржаной на закваске' }).first();
  await marina.getByRole('article').first().hover();
  await expect(async () => {
    await marina.mouse.wheel(0, 700);
    await expect(button(card, 'Развернуть')).toBeVisible({ timeout: 100 });
  }).toPass();
  const { height: collapsedHeight } = (await card.boundingBox())!;
  await expect(button(card, 'Фото')).toHaveCount(1);

  await button(card, 'Развернуть').click();
  await expect(button(card, 'Фото')).toHaveCount(3);
  await expect(card.getByText('+2')).toHaveCount(0);
  await expect.poll(() => measureLayout(card)).toEqual({ hiddenLines: 0, usesFullWidth: true });

  await expect(async () => {
    await marina.mouse.wheel(0, 200);
    expect((await waitUntilStable(() => card.boundingBox()))!.y).toBeLessThan(0);
  }).toPass();
  const collapseButtonBox = await waitUntilStable(() => button(card, 'Свернуть').boundingBox());
  await button(card, 'Свернуть').click();
  await expect(button(card, 'Фото')).toHaveCount(1);
  await expect.poll(async () => (await card.boundingBox())?.height).toBe(collapsedHeight);
  expect((await button(card, 'Развернуть').boundingBox())!.y).toBeCloseTo(collapseButtonBox!.y, 0);

  await button(card, 'Развернуть').click();
  await expect(button(card, 'Фото')).toHaveCount(3);
  await marina.setViewportSize({ width: 390, height: 330 });
  await marina.mouse.move(60, 200);
  await expect(async () => {
    await marina.mouse.wheel(0, 50);
    expect((await waitUntilStable(() => card.boundingBox()))!.y).toBeLessThan(0);
  }).toPass();
  await marina.mouse.click(60, 200); // on the text, which collapses it, too
  await expect.poll(async () => (await card.boundingBox())?.height).toBe(collapsedHeight);
  await expect(button(card, 'Развернуть')).toBeInViewport({ ratio: 1 });
});
