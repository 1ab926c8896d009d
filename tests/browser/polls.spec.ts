import { expect, type Page } from '@playwright/test';
import { openFriends, timeline, waitUntilStable } from './people.ts';
import { test } from './test.ts';

const findQuestion = (page: Page) => timeline(page).getByText('Куда едем?', { exact: true });

/** Returns the positions and sizes of the poll's options. */
const readOptionPositions = (page: Page) =>
  timeline(page)
    .getByRole('radio')
    .evaluateAll((options) => options.map((option) => JSON.stringify(option.getBoundingClientRect())));

test('one user creates a poll, the other votes, both see the result, and a stopped poll accepts no more votes', async ({
  browser,
}) => {
  const { igor, marina } = await openFriends(browser);
  await igor.getByRole('button', { name: 'Прикрепить' }).click();
  await igor.getByRole('tab', { name: 'Опрос' }).click();
  await expect(igor.getByRole('button', { name: 'Создать' })).toBeDisabled();
  await igor.getByPlaceholder('Текст вопроса').fill('Куда едем?');
  await igor.getByLabel('Ответ 1', { exact: true }).fill('На озеро');
  await igor.getByLabel('Ответ 2', { exact: true }).fill('В горы');
  await igor.getByRole('button', { name: 'Создать' }).click();

  await expect(findQuestion(marina)).toBeVisible();
  await expect(timeline(marina).getByText('Пока нет голосов')).toBeVisible();
  // A new message first slides in.
  const positionsBeforeVote = await waitUntilStable(() => readOptionPositions(marina));
  await timeline(marina).getByRole('radio', { name: 'В горы' }).tap();
  for (const page of [marina, igor]) await expect(timeline(page).getByText('· 1 голос')).toBeVisible();
  await expect(timeline(marina).getByRole('radio', { name: 'В горы, 100%, 1 голос' })).toBeChecked();
  const percentage = timeline(marina).getByText('100%', { exact: true });
  expect(await percentage.evaluate((text) => text.scrollWidth - text.clientWidth)).toBe(0); // not cut off
  expect(await readOptionPositions(marina)).toEqual(positionsBeforeVote);

  await igor.getByRole('button', { name: 'Посмотреть голоса' }).click();
  const votes = igor.getByText('В горы — 100%');
  await expect(votes).toBeVisible();
  // A key press may arrive with the first frame of the sheet, sooner than any user could react.
  await expect(async () => {
    await igor.keyboard.press('Escape');
    await expect(votes).toHaveCount(0, { timeout: 1000 });
  }).toPass();
  await findQuestion(igor).click({ button: 'right' });
  await igor.getByRole('menuitem', { name: 'Остановить опрос' }).click();
  await igor.getByRole('button', { name: 'Остановить', exact: true }).click();
  await expect(timeline(marina).getByText('Опрос завершён')).toBeVisible();
  await expect(timeline(igor).getByRole('radio', { name: 'На озеро, 0%, 0 голосов' })).toBeDisabled();
});
