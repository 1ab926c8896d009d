import { expect } from '@playwright/test';
import { createUser } from './control.ts';
import { setPins, signIn, typePin } from './people.ts';
import { test } from './test.ts';

/** The API that the desktop shell offers to its pages, and what they record for the test. */
interface ShellPage {
  kestrupDesktop: object;
  launchedSession: unknown;
  isClosed?: boolean;
  serve(request: object): void;
  callResolvers: Record<string, (result: unknown) => void>;
  toMainWindow(action: string, payload: unknown): Promise<unknown>;
}

test('in the desktop shell, a mini app has a separate window that is served by the main one', async ({
  context,
  baseURL,
}) => {
  const { email, password } = await createUser(baseURL, { displayName: 'Анна Белова' });
  const main = await context.newPage();
  await main.addInitScript(() => {
    const page = window as unknown as ShellPage;
    page.callResolvers = {};
    page.kestrupDesktop = {
      appVersion: '1.0.0',
      onUpdateProgress: () => () => {},
      isWindowHidden: () => false,
      async openMiniAppWindow(session: unknown) {
        page.launchedSession = session;
        return true;
      },
      onMiniAppDelegate(serve: ShellPage['serve']) {
        page.serve = serve;
      },
      answerMiniAppDelegate: (callId: string, result: unknown) => page.callResolvers[callId]!(result),
    };
  });
  await signIn(main, email, password);
  await main.goto('/miniapp/echo_demo_bot');
  await main.getByRole('button', { name: 'Начать' }).click();
  const sessionHandle = await main.waitForFunction(() => (window as unknown as ShellPage).launchedSession);
  const session = await sessionHandle.jsonValue();
  await expect(main.locator('iframe')).toHaveCount(0);

  const miniAppWindow = await context.newPage();
  let callCount = 0;
  await miniAppWindow.exposeFunction('toMainWindow', (action: string, payload: unknown) =>
    main.evaluate(
      (request) => {
        const page = window as unknown as ShellPage;
        return new Promise((resolve) => {
          page.callResolvers[request.callId] = resolve;
          page.serve(request);
        });
      },
      { callId: String(callCount++), action, payload, session },
    ),
  );
  await miniAppWindow.addInitScript((launchData) => {
    const page = window as unknown as ShellPage;
    page.kestrupDesktop = {
      appVersion: '1.0.0',
      miniAppWindow: {
        session: () => launchData,
        close() {
          page.isClosed = true;
        },
        delegate: (action: string, payload: unknown) => page.toMainWindow(action, payload),
      },
    };
  }, session);
  await miniAppWindow.goto('/');
  const app = miniAppWindow.frameLocator('iframe');
  await expect(app.getByText('Вас зовут Анна Белова')).toBeVisible();
  await expect(miniAppWindow.getByRole('button', { name: 'Свернуть' })).toHaveCount(0);

  await app.getByRole('button', { name: 'Выбрать людей' }).click();
  await main.getByText('Кого позвать?').waitFor();
  await main.getByRole('button', { name: 'Закрыть' }).last().click();
  await expect(app.getByRole('log')).toContainText('"status":"cancelled"');
  await app.getByRole('button', { name: 'Записать' }).click();
  await expect(app.getByRole('log')).toContainText('"result":true');

  await miniAppWindow.getByRole('button', { name: 'Меню' }).click();
  await miniAppWindow.getByRole('menuitem', { name: 'Открыть чат с ботом' }).click();
  await expect(main.getByRole('textbox', { name: 'Сообщение' })).toBeVisible();
  await miniAppWindow.getByRole('button', { name: 'Закрыть' }).click();
  await miniAppWindow.waitForFunction(() => (window as unknown as ShellPage).isClosed);

  await main.goto('/profile/security');
  await setPins(main, password, '1234', '9876');
  await miniAppWindow.reload();
  await expect(app.getByText('Вас зовут Анна Белова')).toBeVisible();
  await main.reload();
  await typePin(main, '9876'); // the decoy PIN, which closes mini apps of the real account
  await miniAppWindow.waitForFunction(() => (window as unknown as ShellPage).isClosed);
});
