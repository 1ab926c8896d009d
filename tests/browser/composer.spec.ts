import { expect, type Locator, type Page } from '@playwright/test';
import { sendMessagesAs } from './control.ts';
import { composer, createFriends, send, setVisibility, signIn, timeline, WIDE } from './people.ts';
import { dropPhotos } from './photos.ts';
import { test } from './test.ts';

// biome-ignore lint/performance/useDomNodeTextContent: line breaks matter here
const readText = (page: Page) => composer(page).evaluate((field) => (field as HTMLElement).innerText);

/** Returns the styled runs of the field as "text:format". */
const readStyledRuns = (page: Page) =>
  composer(page).evaluate((field) =>
    [...field.querySelectorAll('span')].map((run) => `${run.textContent}:${run.dataset.format}`),
  );

test.use(WIDE);
test.beforeEach(async ({ page, baseURL }) => {
  const { igor } = await createFriends(baseURL);
  await sendMessagesAs(baseURL, 'sonya_klim', igor.username, ['Ты идёшь?']);
  await signIn(page, igor.email, igor.password);
  await page.getByRole('button', { name: /Марина Ветрова/ }).click();
  await composer(page).click();
});

test('keyboard shortcuts style text and undo changes, and messages are sent as they look', async ({
  page,
}) => {
  await page.keyboard.type('жирный курсив');
  await page.keyboard.press('Control+Shift+ArrowLeft');
  await page.keyboard.press('Control+I');
  await page.keyboard.press('Home');
  await page.keyboard.press('Control+Shift+ArrowRight');
  await page.keyboard.press('Control+B');
  expect((await readStyledRuns(page)).at(0)).toMatch(/^жирный ?:bold$/);
  expect((await readStyledRuns(page)).at(-1)).toBe('курсив:italic');
  await page.keyboard.press('Control+Z');
  expect(await readStyledRuns(page)).toEqual(['жирный :', 'курсив:italic']);
  await page.keyboard.press('Control+Y');

  await page.keyboard.press('Enter');
  await expect(timeline(page).getByText('жирный').last()).toHaveCSS('font-weight', '700');
  await expect(timeline(page).getByText('курсив').last()).toHaveCSS('font-style', 'italic');
  expect((await readText(page)).trim()).toBe('');
});

test('Ctrl+Z also undoes on a German keyboard, where Z and Y are swapped', async ({ page }) => {
  const keyboard = await page.context().newCDPSession(page);
  await page.keyboard.type('ja');
  const ctrlZ = { key: 'z', code: 'KeyY', windowsVirtualKeyCode: 90, modifiers: 2 };
  await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...ctrlZ });
  expect((await readText(page)).trim()).toBe('');
});

/** Returns whether the last letter of these words is to the left of the first. */
const isRightToLeft = (container: Locator, words: string) =>
  container.evaluate((element, words) => {
    const textWalker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
    while (!textWalker.currentNode.nodeValue?.includes(words)) {
      if (!textWalker.nextNode()) return null;
    }
    const node = textWalker.currentNode;
    const start = node.nodeValue!.indexOf(words);
    const [first, last] = [start, start + words.length - 1].map((letter) => {
      const range = new Range();
      range.setStart(node, letter);
      range.setEnd(node, letter + 1);
      return range.getBoundingClientRect().left;
    });
    return last! < first!;
  }, words);

test('each line follows the direction of its text, and numbers in it stay left to right', async ({
  page,
}) => {
  await page.keyboard.type('Да!');
  await page.keyboard.press('Shift+Enter');
  await page.keyboard.type('+7 900 123-45-67 שלום!');
  expect(await isRightToLeft(composer(page), 'שלום!')).toBe(true);
  await page.keyboard.press('Enter');
  await expect(timeline(page).getByText('שלום!')).toBeVisible();
  expect(await isRightToLeft(timeline(page), 'שלום!')).toBe(true);
  expect(await isRightToLeft(timeline(page), '+7 900 123-45-67')).toBe(false);
});

test('selected words can be styled and linked', async ({ page }) => {
  await page.keyboard.type('мой сайт');
  await page.keyboard.press('Control+A');
  const formatButton = page.getByRole('button', { name: 'Форматирование' });
  await formatButton.click();
  await page.keyboard.press('Escape');
  await formatButton.click();
  await page.getByRole('menuitem', { name: /Зачёркнутый/ }).click();
  expect(await readStyledRuns(page)).toEqual(['мой сайт:strike']);

  await page.keyboard.press('Control+K');
  await page.getByLabel('Адрес').fill('example.com');
  await page.keyboard.press('Enter');
  await expect(page.getByText(/Ссылка должна начинаться/)).toBeVisible();
  await page.getByLabel('Адрес').fill('https://example.com');
  await page.keyboard.press('Enter');
  await expect.poll(() => readStyledRuns(page)).toEqual(['мой сайт:link strike']);
  await expect(composer(page)).toBeFocused();
  await page.keyboard.type(' тут');
  await expect.poll(() => readText(page)).toBe('мой сайт тут');
});

test('the format menu opens above a text of several lines', async ({ page }) => {
  await page.keyboard.insertText('раз\nдва\nтри\nчетыре\nпять');
  for (const key of ['A', 'B']) await page.keyboard.press(`Control+${key}`);
  await page.getByRole('button', { name: 'Форматирование' }).click();
  await page.getByRole('menuitem', { name: 'Обычный' }).click();
  expect(await readStyledRuns(page)).toEqual(['раз\nдва\nтри\nчетыре\nпять:']);
});

test('lists continue and end automatically', async ({ page }) => {
  const typeLines = async (...texts: string[]) => {
    for (const [index, text] of texts.entries()) {
      if (index > 0) await page.keyboard.press('Shift+Enter');
      await page.keyboard.type(text);
    }
  };
  await typeLines('1. хлеб', 'соль', '', 'конец');
  expect(await readText(page)).toBe('1. хлеб\n2. соль\nконец');
  await page.keyboard.press('Control+A');
  await typeLines('[] раз', 'два');
  expect(await readText(page)).toBe('☐ раз\n☐ два');
});

test('multi-line text inserted by an on-screen keyboard keeps its line breaks, with the caret after it', async ({
  page,
}) => {
  const keyboard = await page.context().newCDPSession(page);
  await page.keyboard.type('да нет');
  await page.keyboard.press('Control+ArrowLeft');
  await keyboard.send('Input.insertText', { text: 'раз\n\nдва\n' });
  await page.keyboard.type('и ');
  expect(await readText(page)).toBe('да раз\n\nдва\nи нет');
});

test('during IME composition, Enter picks a suggestion instead of sending the message', async ({ page }) => {
  const input = await page.context().newCDPSession(page);
  await input.send('Input.imeSetComposition', { text: 'nih', selectionStart: 3, selectionEnd: 3 });
  // The Enter that picks a suggestion reports the key code of the IME.
  await input.send('Input.dispatchKeyEvent', {
    type: 'rawKeyDown',
    key: 'Enter',
    windowsVirtualKeyCode: 229,
  });
  expect(await readText(page)).toBe('nih');
  await input.send('Input.insertText', { text: '你好' });
  await page.keyboard.type(', Марина');
  expect(await readText(page)).toBe('你好, Марина');
  await page.keyboard.press('Enter');
  await expect(timeline(page).getByText('你好, Марина').last()).toBeVisible();
});

test('the composer still works after a word was sent during IME composition', async ({ page }) => {
  const input = await page.context().newCDPSession(page);
  await expect(composer(page)).toHaveAttribute('data-empty', 'true');
  await input.send('Input.imeSetComposition', { text: 'при', selectionStart: 3, selectionEnd: 3 });
  await expect(composer(page)).toHaveAttribute('data-empty', 'false');
  await page.getByRole('button', { name: 'Отправить' }).click();
  await expect(timeline(page).getByText('при', { exact: true })).toBeVisible();
  await page.keyboard.type('да нет');
  await page.keyboard.press('Control+A');
  await page.keyboard.press('Control+B');
  expect(await readStyledRuns(page)).toEqual(['да нет:bold']);
});

test('the caret stays behind a word that IME composition ends with, even if it is unchanged', async ({
  page,
}) => {
  const input = await page.context().newCDPSession(page);
  await input.send('Input.imeSetComposition', { text: 'да', selectionStart: 2, selectionEnd: 2 });
  await page.keyboard.press('ArrowLeft');
  await page.waitForTimeout(100); // browsers report caret moves late
  await input.send('Input.insertText', { text: 'да' });
  await page.keyboard.type('!');
  expect(await readText(page)).toBe('да!');
});

test('IME composition keeps its final text, even if the browser reports it late', async ({ page }) => {
  const input = await page.context().newCDPSession(page);
  await input.send('Input.imeSetComposition', { text: 'nihao', selectionStart: 5, selectionEnd: 5 });
  // Older versions of Firefox end the composition first.
  await composer(page).evaluate((field) => {
    const ignore = (event: Event) => event.stopImmediatePropagation();
    field.addEventListener('input', ignore, { capture: true, once: true });
  });
  await input.send('Input.insertText', { text: '你好' });
  expect(await readText(page)).toBe('你好');
});

test('moving the caret before or during IME composition keeps formatting in place', async ({ page }) => {
  const input = await page.context().newCDPSession(page);
  // A busy browser reports caret moves too late.
  await page.evaluate(() =>
    window.addEventListener('selectionchange', (event) => event.stopPropagation(), { capture: true }),
  );
  await page.keyboard.type('ha');
  for (const key of ['Control+A', 'Control+B', 'End']) await page.keyboard.press(key);
  await input.send('Input.imeSetComposition', { text: ' no', selectionStart: 3, selectionEnd: 3 });
  await page.keyboard.press('Home');
  await page.keyboard.type('h');
  expect(await readStyledRuns(page)).toEqual(['h:', 'ha:bold', ' no:']);
});

test('text pasted during IME composition is displayed and can be formatted', async ({ page }) => {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.evaluate(() => navigator.clipboard.writeText('нет'));
  const input = await page.context().newCDPSession(page);
  const pasteWhileComposing = async () => {
    await input.send('Input.imeSetComposition', { text: 'да', selectionStart: 2, selectionEnd: 2 });
    await page.keyboard.press('Control+V');
  };
  await pasteWhileComposing();
  for (const key of ['A', 'B']) await page.keyboard.press(`Control+${key}`);
  expect(await readStyledRuns(page)).toEqual(['данет:bold']);
  await page.keyboard.press('Control+X');
  await pasteWhileComposing();
  expect(await readStyledRuns(page)).toEqual(['да:', 'данет:bold']);
});

test('pasted text keeps its styles, and plain text its whitespace', async ({ page }) => {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.evaluate(async () => {
    const blob = (type: string, text: string) => new Blob([text], { type });
    await navigator.clipboard.write([
      new ClipboardItem({
        'text/html': blob('text/html', '<p>да <b>нет</b> <a href="https://a.ru/">тут</a></p>'),
        'text/plain': blob('text/plain', 'да нет тут'),
      }),
    ]);
  });
  await page.keyboard.press('Control+V');
  expect(await readStyledRuns(page)).toEqual(['да :', 'нет:bold', ' :', 'тут:link']);

  await page.keyboard.press('Control+A');
  await page.keyboard.press('Control+X');
  expect((await readText(page)).trim()).toBe('');
  await page.keyboard.press('Control+V');
  expect(await readStyledRuns(page)).toEqual(['да :', 'нет:bold', ' :', 'тут:link']);

  await page.keyboard.press('Control+A');
  await page.evaluate(() => navigator.clipboard.writeText('раз\r\n  два   три'));
  await page.keyboard.press('Control+V');
  expect(await readText(page)).toBe('раз\n  два   три');
});

test('a draft survives switching chats and editing a message; a rejected edit is restored', async ({
  page,
}) => {
  await send(page, 'Сообщение с опечатк');
  const sentMessage = timeline(page).getByRole('article').filter({ hasText: 'Сообщение с опечатк' });
  await expect(sentMessage.getByLabel(/^(Отправлено|Прочитано)$/)).toBeVisible();
  await page.keyboard.type('Начатая мысль');
  await timeline(page).getByText('Привет!').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Ответить' }).click();
  await page.getByRole('button', { name: /Соня Климова/ }).click();
  await expect(composer(page)).not.toHaveText('Начатая мысль');
  await expect(page.getByRole('button', { name: 'Не отвечать' })).toHaveCount(0);
  await page.getByRole('button', { name: /Марина Ветрова/ }).click();
  await expect(composer(page)).toHaveText('Начатая мысль');
  await page.getByRole('button', { name: 'Не отвечать' }).click();

  const rejection = { status: 403, json: { message: 'no' }, headers: { 'access-control-allow-origin': '*' } };
  await page.route(/\/messages\/[^/]+$/, (route) =>
    route.request().method() === 'PATCH' ? route.fulfill(rejection) : route.fallback(),
  );
  await timeline(page).getByText('Сообщение с опечатк').last().click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Изменить' }).click();
  await expect(composer(page)).toHaveText('Сообщение с опечатк');
  await expect(composer(page)).toBeFocused();
  await page.keyboard.type('ой');
  await page.setViewportSize({ width: 390, height: 800 });
  await expect(page).toHaveURL(/chats\/./);
  await expect(composer(page)).toHaveText('Сообщение с опечаткой');
  await page.setViewportSize(WIDE.viewport);
  await expect(composer(page)).toHaveText('Сообщение с опечаткой');
  await composer(page).focus();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('alert')).toBeVisible();
  await expect(composer(page)).toHaveText('Сообщение с опечаткой');

  await page.unrouteAll();
  await page.getByRole('button', { name: 'Сохранить' }).click();
  await expect(timeline(page).getByText('Сообщение с опечаткой').last()).toBeVisible();
  await expect(composer(page)).toHaveText('Начатая мысль');
});

test('the composer keeps the focus when the window is halved or widened, and in the next chat', async ({
  page,
}) => {
  const back = page.getByRole('button', { name: 'Назад' });
  const narrowWindow = async () => {
    await page.setViewportSize({ width: 683, height: 768 });
    await expect(back).toBeVisible(); // until then the previous field has the focus
    await expect(composer(page)).toBeFocused();
  };
  await page.keyboard.type('Сегодня');
  await narrowWindow();
  await page.keyboard.type(' в семь');
  await page.setViewportSize(WIDE.viewport);
  await expect(back).toBeHidden();
  await expect(composer(page)).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(timeline(page).getByText('Сегодня в семь')).toBeVisible();
  await narrowWindow();
  await back.click();
  await page.getByRole('button', { name: /Соня Климова/ }).click();
  await expect(composer(page)).toBeFocused();
});

test('code that is cut and pasted keeps its indentation', async ({ page }) => {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.keyboard.type('раз');
  await page.keyboard.press('Shift+Enter');
  await page.keyboard.type('  два  три');
  await page.keyboard.press('Control+Shift+ArrowLeft');
  await page.keyboard.press('Control+B');
  await page.keyboard.press('Control+A');
  await page.keyboard.press('Control+X');
  await page.keyboard.press('Control+V');
  expect(await readText(page)).toBe('раз\n  два  три');
  expect((await readStyledRuns(page)).at(-1)).toBe('три:bold');
});

test('an unfinished edit survives a reload, and so does the reply draft behind it', async ({ page }) => {
  await send(page, 'Опечатк');
  const sentMessage = timeline(page).getByRole('article').filter({ hasText: 'Опечатк' });
  await expect(sentMessage.getByLabel(/^(Отправлено|Прочитано)$/)).toBeVisible();
  await timeline(page).getByText('Привет!').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Ответить' }).click();
  await expect(composer(page)).toBeFocused();
  await page.keyboard.type('Начатая мысль');
  await sentMessage.click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Изменить' }).click();
  await expect(composer(page)).toHaveText('Опечатк');
  await expect(page.getByRole('button', { name: 'Не отвечать' })).toHaveCount(0);
  await page.keyboard.type('а');
  await page.reload();
  await page.getByRole('button', { name: /Марина Ветрова/ }).click();
  await expect(composer(page)).toHaveText('Опечатка');
  await page.getByRole('button', { name: 'Отменить редактирование' }).click();
  await expect(composer(page)).toHaveText('Начатая мысль');
  await expect(page.getByRole('button', { name: 'Не отвечать' })).toBeVisible();
});

/**
 * Simulates a browser that discards the tab without notifying the page, and reopens it with its session
 * storage.
 */
async function reopenDiscardedTab(page: Page): Promise<Page> {
  const storedEntries = await page.evaluate(() => Object.entries(sessionStorage));
  const newTab = await page.context().newPage();
  await newTab.addInitScript((entries) => {
    for (const [key, value] of entries) sessionStorage.setItem(key, value);
  }, storedEntries);
  await page.close();
  await newTab.goto('/chats');
  await newTab.getByRole('button', { name: /Марина Ветрова/ }).click();
  return newTab;
}

test('a draft is restored after the browser discards a hidden tab, unless it was sent', async ({ page }) => {
  await page.keyboard.type('Начатая мысль');
  await setVisibility(page, 'hidden');
  const secondTab = await reopenDiscardedTab(page);
  await expect(composer(secondTab)).toHaveText('Начатая мысль');
  await setVisibility(secondTab, 'hidden');
  await setVisibility(secondTab, 'visible');
  await composer(secondTab).press('Enter');
  await expect(timeline(secondTab).getByLabel(/^(Отправлено|Прочитано)$/)).toBeVisible();
  const thirdTab = await reopenDiscardedTab(secondTab);
  await expect(timeline(thirdTab).getByText('Начатая мысль')).toBeVisible();
  expect((await readText(thirdTab)).trim()).toBe('');
});

test('the caption of a photo can be removed', async ({ page }) => {
  await dropPhotos(timeline(page), 1);
  await composer(page).click();
  await page.keyboard.type('Лишнее');
  await page.keyboard.press('Enter');
  const messageWithCaption = timeline(page).getByRole('article').filter({ hasText: 'Лишнее' });
  await expect(messageWithCaption.getByLabel(/^(Отправлено|Прочитано)$/)).toBeVisible();
  await messageWithCaption.getByText('Лишнее').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Изменить' }).click();
  await expect(composer(page)).toHaveText('Лишнее');
  await composer(page).fill('');
  await page.keyboard.press('Enter');
  await expect(messageWithCaption).toHaveCount(0);
});
