import { expect, test, vi } from 'vitest';

let permission = 'denied';
const nativeModule = vi.hoisted(() => ({
  canUseFullScreenIntent: vi.fn(() => false),
  openFullScreenIntentSettings: vi.fn(),
  addListener: () => ({ remove() {} }),
}));
vi.mock('@/session/native-push-module', () => ({ nativePushModule: nativeModule }));
vi.mock('@/platform/notifications', async (original) => ({
  ...(await original<object>()),
  getNotificationPermission: async () => permission,
}));

let alertStore: typeof import('@/store/alert-store').useAppAlertStore;
const alerts = () => alertStore.getState().queue;
const pressAlertButton = (index: number) => {
  const { onPress } = alerts()[0]!.buttons[index]!;
  alertStore.getState().shift();
  onPress?.();
};

async function startApp(lastPromptedAt: string) {
  vi.resetModules();
  alertStore = (await import('@/store/alert-store')).useAppAlertStore;
  await (await import('@/platform/secure-store')).setItem('notificationPermissionPromptAt', lastPromptedAt);
  return import('./permission-prompts');
}

const DAY_MS = 24 * 60 * 60 * 1000;

test.each([
  ['never', 1, ''],
  ['at an unreadable time', 1, 'soon'],
  ['two days ago', 0, String(Date.now() - 2 * DAY_MS)],
  ['three days ago', 1, String(Date.now() - 3 * DAY_MS - 1)],
])('notifications last offered %s are offered %i times per run', async (_, offers, lastPromptedAt) => {
  const { offerNotificationPermission } = await startApp(lastPromptedAt);
  permission = 'granted';
  await offerNotificationPermission();
  expect(alerts()).toHaveLength(0);
  permission = 'denied';
  for (let visit = 0; visit < 2; visit += 1) await offerNotificationPermission();
  expect(alerts()).toHaveLength(offers);
});

test('the permission for full-screen calls is offered again after each answer, until it is granted', async () => {
  const { offerFullScreenCallPermission } = await startApp('0');
  for (const button of [0, 1]) {
    offerFullScreenCallPermission();
    offerFullScreenCallPermission();
    expect(alerts()).toHaveLength(1);
    pressAlertButton(button);
  }
  expect(nativeModule.openFullScreenIntentSettings).toHaveBeenCalledTimes(1);
  nativeModule.canUseFullScreenIntent.mockReturnValue(true);
  offerFullScreenCallPermission();
  expect(alerts()).toHaveLength(0);
});
