import { readFile } from 'node:fs/promises';
import { expect } from '@playwright/test';
import { callApiAs, createUser } from './control.ts';
import { openFriends } from './people.ts';
import { test } from './test.ts';
import { createFinger } from './touch.ts';

test('a contact is sent as a card, from which it can be saved or messaged', async ({ browser, baseURL }) => {
  const { igor, marina, friends } = await openFriends(browser);
  const anton = await createUser(baseURL, { displayName: 'Антон Скамейкин', phone: '+79990007788' });
  await callApiAs(baseURL, anton.username, 'PATCH', '/users/me/privacy', { phone: 'EVERYONE' });
  await callApiAs(baseURL, friends.igor.username, 'POST', `/contacts/${anton.userId}`);

  await igor.getByRole('button', { name: 'Прикрепить' }).click();
  await igor.getByRole('tab', { name: /Контакт$/ }).click();
  await igor.getByRole('textbox', { name: 'Поиск', exact: true }).fill('000-77');
  await igor.getByRole('button', { name: /Антон Скамейкин/ }).click();

  const timeline = marina.getByRole('log');
  await expect(timeline.getByText('Антон Скамейкин')).toBeVisible();
  const downloadStarted = marina.waitForEvent('download');
  await timeline.getByRole('button', { name: 'Сохранить' }).click();
  const file = await downloadStarted;
  expect(file.suggestedFilename()).toBe('Антон Скамейкин.vcf');
  expect(await readFile(await file.path(), 'utf8')).toMatch(/TEL;TYPE=CELL:\+?79990007788/);

  // A long press on a button selects the message. The next tap only deselects it.
  const writeButton = timeline.getByRole('button', { name: 'Написать' });
  const { x, y } = (await writeButton.boundingBox())!;
  await (await createFinger(marina)).hold({ x: x + 20, y: y + 10 });
  await expect(marina.getByText('Выбрано 1')).toBeVisible();
  await marina.touchscreen.tap(x + 20, y + 10);
  await expect(marina.getByText(/Выбрано/)).toHaveCount(0);
  await writeButton.click();
  await expect(marina.getByRole('heading', { name: 'Антон Скамейкин' })).toBeVisible();
  await expect(marina.getByText('Здесь пока тихо…')).toBeVisible();
  await marina.getByRole('button', { name: 'Эмодзи, GIF и стикеры' }).last().click();
  // Nothing covers it.
  await marina.getByRole('button', { name: 'Отправить приветствие' }).click({ trial: true });
});
