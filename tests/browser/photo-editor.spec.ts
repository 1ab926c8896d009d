import { expect, type Page } from '@playwright/test';
import { openFriends, recordingTimer } from './people.ts';
import { test } from './test.ts';
import { createFinger } from './touch.ts';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const photos = (page: Page) => page.getByRole('log').getByRole('button', { name: /^Фото( \d+)?$/ });

/** Returns which colours were drawn on the newest photo in the chat, and whether it is upright. */
const inspectNewestPhoto = (page: Page) =>
  photos(page)
    .last()
    .locator('xpath=..')
    .locator('img')
    .last()
    .evaluate((image: HTMLImageElement) => {
      if (!image.naturalWidth) return null;
      const context = new OffscreenCanvas(200, 200).getContext('2d')!;
      context.drawImage(image, 0, 0, 200, 200);
      const { data } = context.getImageData(0, 0, 200, 200);
      /** Returns whether any pixel has much of this channel and little green. */
      const hasColor = (channel: number) =>
        data.some((value, index) => index % 4 === channel && value > 200 && data[index - channel + 1]! < 150);
      return {
        hasRed: hasColor(0),
        hasBlue: hasColor(2),
        isUpright: image.naturalHeight > image.naturalWidth,
      };
    });

async function cancelLeaving(page: Page) {
  await expect(page.getByText('Выйти без сохранения?')).toBeVisible();
  await button(page, 'Отмена').click();
}

test('a photo is filtered, rotated and drawn on, then edited again by the recipient and sent back', async ({
  browser,
}) => {
  const { igor, marina } = await openFriends(browser);
  const { swipe } = await createFinger(marina);
  const draw = async (...line: Parameters<typeof swipe>) => {
    await swipe(...line);
    await marina.waitForTimeout(400); // a tap right after a swipe would not cause a click
  };
  await button(marina, 'Камера').tap();
  await button(marina, 'Сделать фото').click(); // two quick taps in the same place are a double tap
  const filter = button(marina, 'Холод');
  // On a busy machine the touch may last so long that no click follows.
  await expect(async () => {
    if (await filter.isHidden())
      await marina.getByText('Проведите вверх для выбора фильтра').tap({ timeout: 1000 });
    await expect(filter).toBeVisible({ timeout: 1000 });
  }).toPass();
  await filter.tap();
  await button(marina, 'Применить').tap();
  await button(marina, 'Редактировать').tap();
  await button(marina, 'Обрезать').tap();
  await button(marina, 'Повернуть на 90°').tap();
  await button(marina, 'Готово').tap();
  await button(marina, 'Размытие').tap();
  await draw({ x: 150, y: 300 }, { x: 250, y: 320 });
  await button(marina, 'Стрелка').tap();
  await draw({ x: 130, y: 450 }, { x: 280, y: 380 });
  await button(marina, 'Закрыть редактор').tap();
  await cancelLeaving(marina);
  await button(marina, 'Готово').tap();
  await expect(button(marina, 'Закрыть редактор')).toHaveCount(0);
  await marina.goBack();
  await cancelLeaving(marina);
  await button(marina, 'Прикрепить').last().tap();
  await button(marina, 'Отправить').tap();
  await expect(photos(igor)).toHaveCount(1);
  await expect
    .poll(() => inspectNewestPhoto(igor))
    .toEqual({ hasRed: true, hasBlue: false, isUpright: true });

  const viewer = igor.getByRole('dialog', { name: 'Просмотр фото' });
  await photos(igor).click();
  const reactionButton = viewer.getByRole('button', { name: 'Реакция 👍' });
  await reactionButton.click();
  await expect(marina.getByRole('button', { name: 'Реакция 👍, 1' })).toBeVisible();
  await reactionButton.click();
  await expect(marina.getByRole('button', { name: 'Реакция 👍, 1' })).toHaveCount(0);
  await viewer.getByRole('textbox', { name: 'Ответ' }).fill('Где это?');
  await viewer.getByRole('button', { name: 'Эмодзи' }).click();
  await expect(viewer.getByRole('button', { name: 'Клавиатура' })).toBeVisible();
  await igor.keyboard.press('Escape');
  await expect(viewer.getByRole('button', { name: 'Эмодзи' })).toBeVisible();
  await igor.keyboard.press('Escape');
  await cancelLeaving(igor);
  await viewer.getByRole('button', { name: 'Отправить ответ' }).click();
  await expect(marina.getByRole('log').getByText('Где это?')).toBeVisible();

  await photos(igor).click();
  await viewer.getByRole('button', { name: 'Записать голосовой ответ' }).click();
  await expect(recordingTimer(viewer)).toBeVisible();
  await viewer.getByRole('button', { name: 'Редактировать' }).click();
  await button(igor, 'Закрыть редактор').click();
  // The recording pauses while the editor covers it.
  await viewer.getByRole('button', { name: 'Продолжить запись' }).click();
  await viewer.getByRole('button', { name: 'Отправить голосовой ответ' }).click();
  await expect(marina.getByRole('log').getByText(/^0:0[1-9]$/)).toBeVisible();

  await photos(igor).click();
  await viewer.getByRole('button', { name: 'Редактировать' }).click();
  await button(igor, 'Цвет').click();
  await button(igor, 'Синий').click();
  await expect(async () => {
    await igor.mouse.move(580, 250);
    await igor.mouse.down();
    await igor.mouse.move(700, 300, { steps: 10 });
    await igor.mouse.up();
    await expect(button(igor, 'Отменить')).toBeEnabled({ timeout: 500 }); // the photo may still be loading
  }).toPass();
  await igor.keyboard.press('Escape');
  await cancelLeaving(igor);
  await button(igor, 'Готово').click();
  await igor.getByRole('textbox', { name: 'Добавить подпись' }).fill('Здесь?');
  await button(igor, 'Отправить').last().click();
  await expect(marina.getByRole('log').getByText('Здесь?')).toBeVisible();
  await expect
    .poll(() => inspectNewestPhoto(marina))
    .toEqual({ hasRed: true, hasBlue: true, isUpright: true });
});
