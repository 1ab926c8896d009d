import { expect, type Page } from '@playwright/test';
import { openFriends } from './people.ts';
import { test } from './test.ts';

const HOME = { latitude: 59.938784, longitude: 30.314997 };

async function openPicker(page: Page) {
  await page.getByRole('button', { name: 'Прикрепить' }).click();
  await page.getByRole('tab', { name: 'Геопозиция' }).click();
}

const findLocationCard = (page: Page) =>
  page.getByRole('log').getByRole('button', { name: 'Открыть на карте' });

test('a location picked on the map arrives with its map image, and opens', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await igor.context().grantPermissions(['geolocation']);
  await igor.context().setGeolocation({ ...HOME, accuracy: 12 });
  await openPicker(igor);
  await expect(igor.getByText('Точность 12 м')).toBeVisible();
  const pickedRow = igor.getByRole('button', { name: 'Отправить выбранную геопозицию' });
  // Waits until the map has loaded and stopped moving.
  await igor.getByRole('button', { name: 'Моё местоположение' }).hover();
  await expect(pickedRow).toBeHidden(); // the marker is still at the device's location

  const map = (await igor.locator('iframe').boundingBox())!;
  await igor.mouse.move(map.x + 600, map.y + 300);
  await igor.mouse.down();
  await igor.mouse.move(map.x + 400, map.y + 300, { steps: 5 });
  await igor.mouse.up();
  const coordinates = pickedRow.getByText(/^59\.9\d+, 30\.3\d+$/);
  await expect(coordinates).toBeVisible();
  await expect(coordinates).not.toHaveText(`${HOME.latitude}, ${HOME.longitude}`);
  const coordinatesText = (await coordinates.textContent())!;
  await pickedRow.click();

  await expect(findLocationCard(igor)).toBeVisible();
  await expect(findLocationCard(marina)).toContainText(coordinatesText);
  const mapImage = findLocationCard(marina).locator('img');
  await expect
    .poll(() => mapImage.evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBeGreaterThan(0);
  await findLocationCard(marina).click();
  await expect(marina.getByRole('button', { name: 'Маршрут' })).toBeVisible();
  await expect(marina.frameLocator('iframe').locator('.leaflet-tile-loaded').first()).toBeVisible();
  await marina.keyboard.press('Escape');
  await expect(marina.getByRole('button', { name: 'Маршрут' })).toBeHidden();
});

test('a user who does not share their location can still pick one on the map', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await openPicker(igor);
  await igor.getByRole('button', { name: 'ОК', exact: true }).click();
  await expect(igor.getByText('Местоположение неизвестно')).toBeVisible();
  await igor.getByRole('button', { name: 'Отправить выбранную геопозицию' }).click();
  // The latitude of Moscow, where the map starts.
  await expect(findLocationCard(marina)).toContainText('55.75');
});
