import { expect, type Page } from '@playwright/test';
import { createUser } from './control.ts';
import { signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

/** Opens the mini app of a bot by its link, as a new user. */
async function openApp(page: Page, baseURL: string | undefined, bot: string) {
  const { email, password } = await createUser(baseURL, { displayName: 'Пётр Зимин' });
  await signIn(page, email, password);
  await page.goto(`/miniapp/${bot}`);
  await page.getByRole('button', { name: 'Начать' }).click();
  const app = page.frameLocator('iframe');
  await expect(app.getByText('Вас зовут Пётр Зимин')).toBeVisible();
  const eventLog = app.getByRole('log').getByRole('listitem');
  return {
    app,
    async clickInApp(button: string) {
      await app.getByRole('button', { name: button }).click();
    },
    /** Expects this text in the newest response. */
    expectResponse: (text: string) => expect(eventLog.first()).toContainText(text),
  };
}

const RESPONSES = [
  ['Развернуть', 'viewport_changed'],
  ['Тема', 'theme_changed'],
  ['Размеры', 'viewport_changed'],
  ['Поля экрана', 'safe_area_changed'],
  ['Поля страницы', 'content_safe_area_changed'],
  ['Писать мне', 'write_access_requested {"status":"cancelled"}'],
  ['Мой телефон', 'phone_requested {"status":"cancelled"}'],
  ['На главный экран', 'home_screen_failed {"error":"UNSUPPORTED"}'],
  ['Уже там?', 'home_screen_checked {"status":"unsupported"}'],
  ['Записать', '"result":true'],
  ['Прочитать', '"result":{"note":"чай"}'],
  ['Имена', '"result":["note"]'],
  ['Камера', 'NotAllowedError'],
  ['Микрофон', 'NotAllowedError'],
] as const;

test('a mini app gets responses to its requests, and nothing it has no permission for', async ({
  browser,
  baseURL,
}) => {
  const page = await openWindow(browser, WIDE);
  const { app, clickInApp, expectResponse } = await openApp(page, baseURL, 'echo_demo_bot');
  await app.getByLabel('Заметка').fill('чай');
  for (const [button, response] of RESPONSES) {
    await clickInApp(button);
    await expectResponse(response);
  }

  await clickInApp('Вопрос');
  await page.getByRole('button', { name: 'Кофе' }).click();
  await expectResponse('popup_closed {"button_id":"coffee"}');
  await clickInApp('Выбрать людей');
  const picker = page.getByText('Кого позвать?');
  await expect(picker).toBeVisible();
  await page.getByRole('button', { name: 'Закрыть' }).last().click();
  await expectResponse('"status":"cancelled"');
  await expect(picker).toHaveCount(0);

  // A mini app cannot start calls, and stays on its page.
  await app.locator('body').evaluate(() => {
    location.assign('tel:+79990000000');
    return new Promise((resolve) => setTimeout(resolve, 500));
  });

  await app.getByRole('link', { name: 'На чужую страницу' }).click();
  await expect(app.getByText('Никто не представился')).toBeVisible();
  await clickInApp('Прочитать');
  await expectResponse('"error":"UNSUPPORTED"');
  await clickInApp('Выбрать людей');
  await clickInApp('Размеры');
  await expectResponse('viewport_changed');
  await expect(app.getByText('users_request_opened')).toHaveCount(0);
});

test('a mini app from another site has separate storage and cannot pick users', async ({
  browser,
  baseURL,
}) => {
  const page = await openWindow(browser, { hasTouch: true });
  const { app, clickInApp, expectResponse } = await openApp(page, baseURL, 'secretary_demo_bot');
  await clickInApp('Имена');
  await expectResponse('"result":[]');
  await clickInApp('Выбрать людей');
  await clickInApp('Тема');
  await expectResponse('theme_changed');
  await expect(app.getByText('users_request_opened')).toHaveCount(0);
  await clickInApp('Закрыть');
  await expect(page.locator('iframe')).toHaveCount(0);

  // A mini app has separate storage, too, if the URL it is launched with redirects to another site.
  await page.route('**/bot-platform/web-app/open', async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, json: { ...(await response.json()), url: '/apps/demo/elsewhere' } });
  });
  await page.goto('/miniapp/echo_demo_bot');
  await clickInApp('Имена');
  await expectResponse('"result":[]');
});

test('a mini app shows one prompt at a time, and only while it is visible', async ({ browser, baseURL }) => {
  const page = await openWindow(browser, { viewport: { width: 390, height: 800 }, hasTouch: true });
  const { app } = await openApp(page, baseURL, 'echo_demo_bot');
  const postEvents = (...events: [eventType: string, eventData?: object][]) =>
    app.locator('body').evaluate((_body, sent) => {
      for (const [eventType, eventData] of sent)
        window.parent.postMessage(JSON.stringify({ eventType, eventData }), '*');
    }, events);
  const popup = (title: string): [string, object] => [
    'web_app_open_popup',
    { title, buttons: [{ id: 'yes', type: '__proto__', text: 'Да' }] },
  ];
  const eventLog = app.getByRole('log').getByRole('listitem');
  const dismissedPopup = eventLog.filter({ hasText: 'popup_closed {"button_id":null}' });
  const cancelledRequest = eventLog.filter({ hasText: '"status":"cancelled"' });
  const bar = page.getByRole('button', { name: 'Развернуть мини-приложение' });

  await postEvents(...Array.from({ length: 50 }, (_, index) => popup(`Вопрос ${index}`)));
  await expect(dismissedPopup).toHaveCount(49);
  await page.getByRole('button', { name: 'Да', exact: true }).click();
  await expect(eventLog.first()).toContainText('popup_closed {"button_id":"yes"}');
  await expect(page.getByText(/^Вопрос \d/)).toHaveCount(0);

  // Each request to pick users cancels the previous one.
  await postEvents(
    ...Array.from({ length: 5 }, (): [string, object] => ['web_app_request_users', { req_id: '1' }]),
  );
  await expect(cancelledRequest).toHaveCount(4);
  // Appears a moment later.
  await expect(page.getByRole('heading', { name: 'Выбрать пользователей' })).toBeVisible();
  await page.getByRole('button', { name: 'Закрыть' }).last().click();
  await expect(cancelledRequest).toHaveCount(5);

  await postEvents(['web_app_share_to_feed', { text: 'Длинный текст. '.repeat(130) }]);
  await expect(page.getByRole('button', { name: 'Опубликовать' })).toBeInViewport({ ratio: 1 });
  await page.getByRole('button', { name: 'Отмена' }).click();

  await page.getByRole('button', { name: 'Свернуть' }).last().click();
  await expect(bar).toBeVisible();
  await postEvents(
    popup('Из бара'),
    ['web_app_share_to_feed', { text: 'Из бара' }],
    ['web_app_request_users', { req_id: '2' }],
    ['web_app_open_tg_link', { path_full: '/@echo_demo_bot' }],
  );
  await expect(dismissedPopup).toHaveCount(50);
  await expect(cancelledRequest).toHaveCount(8); // including both requests to share a text
  await expect(page).toHaveURL(/\/chats$/);
  await bar.click();

  await postEvents(popup('Напоследок'));
  await expect(page.getByText('Напоследок')).toBeVisible();
  await postEvents(['web_app_close']);
  await expect(page.locator('iframe')).toHaveCount(0);
  await expect(page.getByText('Напоследок')).toHaveCount(0);
});

test('a mini app that cannot be launched shows an error', async ({ browser, baseURL }) => {
  const page = await openWindow(browser, WIDE);
  const { email, password } = await createUser(baseURL);
  await signIn(page, email, password);
  await page.goto('/miniapp/door_keeper_bot'); // this bot has no mini app
  await expect(page.getByText('Не удалось открыть мини-приложение')).toBeVisible();
  await page.getByRole('button', { name: 'ОК', exact: true }).click();

  await page.route('**/bot-platform/web-app/open', (route) => route.abort());
  await page.goto('/@echo_demo_bot?startapp=');
  await expect(page.getByText(/^Нет сети или не удалось загрузить данные/)).toBeVisible();
  await page.getByRole('button', { name: 'Закрыть' }).last().click();
  await expect(page.getByText(/^Нет сети/)).toHaveCount(0);
});
