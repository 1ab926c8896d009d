import { expect, type Page } from '@playwright/test';
import { openAs, WIDE } from './people.ts';
import { test } from './test.ts';

const OLD_MESSAGE = /Ключи от подвала/;
/** The last message of the chat, which identifies its row in the lists of both users. */
const CHAT = /зайду в субботу/;

async function choose(page: Page, ...labels: string[]) {
  await page.getByRole('button', { name: 'Меню чата' }).click();
  for (const name of labels) await page.getByRole('menuitem', { name }).click();
}

const inChat = (page: Page, text: RegExp) => page.getByRole('log').getByText(text);

test('a chat is muted, and auto-delete removes messages for both users, including old ones', async ({
  browser,
}) => {
  // Their few messages are weeks old.
  const [pyotr, marina] = await Promise.all([
    openAs(browser, 'pyotr_zimin', WIDE),
    openAs(browser, 'marina_v', { hasTouch: true }),
  ]);
  await pyotr.getByRole('button', { name: CHAT }).click();
  await marina.getByRole('button', { name: /Архивированные чаты/ }).click();
  await marina.getByRole('button', { name: CHAT }).click();
  for (const page of [pyotr, marina]) await expect(inChat(page, OLD_MESSAGE)).toBeVisible();

  await choose(pyotr, 'Уведомления', 'Выключить на время…');
  await pyotr.getByRole('button', { name: 'Подтвердить' }).click();
  await expect(pyotr.getByText('Уведомления выключены')).toBeVisible();
  await pyotr.reload();
  await pyotr.getByRole('button', { name: CHAT }).click();
  await choose(pyotr, 'Уведомления');
  await expect(pyotr.getByRole('menu', { name: /^Без звука до / })).toBeVisible();
  await pyotr.keyboard.press('Escape');

  await choose(pyotr, 'Автоудаление', '7 дней');
  await pyotr.getByRole('button', { name: 'И старую историю' }).click();
  for (const page of [pyotr, marina]) {
    await expect(inChat(page, OLD_MESSAGE)).toBeHidden();
    await expect(inChat(page, /7 дней/)).toBeVisible();
  }
  await choose(marina, 'Автоудаление');
  await expect(marina.getByRole('menu', { name: 'Автоудаление: 7 дней' })).toBeVisible();
  await marina.keyboard.press('Escape');

  await marina.setViewportSize({ width: 360, height: 740 });
  await choose(marina, 'Уведомления', 'Настроить');
  const presetsAndDays = marina.getByRole('checkbox');
  await expect(presetsAndDays.last()).toHaveText('Вс');
  const tops = await presetsAndDays.evaluateAll((chips) =>
    chips.map((chip) => chip.getBoundingClientRect().top),
  );
  expect(new Set(tops).size).toBe(2); // the whole week in one row, below its presets
  await marina.keyboard.press('Escape');

  await choose(marina, 'Очистить историю');
  await marina.getByRole('button', { name: 'Очистить', exact: true }).click();
  await expect(inChat(marina, /7 дней/)).toBeHidden();
  await expect(inChat(pyotr, /7 дней/)).toBeVisible();

  // The settings of a chat can be changed in the other user's profile, even if the chat is archived.
  await marina
    .getByRole('button', { name: /Пётр Зимин/ })
    .last()
    .click();
  await expect(marina.getByRole('button', { name: 'Звук', exact: true })).toBeEnabled();
});
