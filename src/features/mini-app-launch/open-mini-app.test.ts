import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { setDecoyMode } from '@/core/current-account';
import type { MiniAppCachedSession, MiniAppLaunchRequest, OpenedMiniApp } from '@/model/types/bots';
import { ApiError } from '@/session/api-client';
import { settings } from '@/settings';
import { useAppAlertStore } from '@/store/alert-store';
import { useConnectionStore } from '@/store/connection-store';
import { useMiniAppStore } from '@/store/mini-app-store';
import { closeMiniApp } from './close-mini-app';
import { useMiniAppConsentStore } from './consent';
import { openMiniApp } from './open-mini-app';

const server = vi.hoisted(() => ({ open: vi.fn(), hasAccepted: vi.fn(), accept: vi.fn() }));
vi.mock('@/api/mini-apps-api', async (original) => ({
  ...(await original<typeof import('@/api/mini-apps-api')>()),
  requestMiniApp: server.open,
  hasAcceptedMiniAppTerms: server.hasAccepted,
  acceptMiniAppTerms: server.accept,
}));
const saved = vi.hoisted(() => ({ consents: null as string | null, copy: null as object | null }));
vi.mock('@/storage/ui-state', () => ({
  getMiniAppConsents: async () => saved.consents,
  async saveMiniAppConsents(text: string) {
    saved.consents = text;
  },
}));
const cache = vi.hoisted(() => ({ remember: vi.fn(), forget: vi.fn(), refresh: vi.fn() }));
vi.mock('@/messaging/mini-app-cache', () => ({
  getCachedMiniAppSession: async () => saved.copy,
  rememberMiniAppOpened: cache.remember,
  forgetMiniAppCache: cache.forget,
  refreshMiniAppCache: cache.refresh,
}));

const createResponse = (changes: Partial<OpenedMiniApp> = {}): OpenedMiniApp => ({
  sessionId: 's',
  url: '/app?a=1',
  mode: 'compact',
  initData: 'signed',
  launchScreen: null,
  bot: { messengerUserId: 'bot', name: 'Бот', username: 'a_bot', offlineCache: false },
  ...changes,
});
const launch = () => openMiniApp({ botUserId: 'bot', source: 'main' });
const store = () => useMiniAppStore.getState();
const consentRequest = () => useMiniAppConsentStore.getState().request;

beforeEach(() => {
  vi.resetAllMocks();
  server.accept.mockResolvedValue(undefined);
  server.hasAccepted.mockResolvedValue(false);
  Object.assign(saved, { consents: '["*"]', copy: null });
  setActiveAccountScope('anna');
});
afterEach(() => {
  setDecoyMode(false);
  setActiveAccountScope(null);
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('a mini app shows a loading screen, then opens with the data from the server', async () => {
  server.open.mockImplementation(async () => {
    expect(store().launching).toMatchObject({ botUserId: 'bot', error: null });
    return createResponse();
  });
  await launch();
  expect(store().launching).toBeNull();
  expect(store().entries[0]).toMatchObject({
    session: { url: `${settings.apiBaseUrl}/app?a=1`, botName: 'Бот', chatId: null, privacyPolicyUrl: null },
    ui: { expanded: false },
  });
  expect(cache.forget).toHaveBeenCalledWith('bot');
});

test('a refusal is thrown to the caller, a network error is shown on the screen', async () => {
  server.open.mockRejectedValueOnce(new ApiError(403, null)).mockRejectedValueOnce(new TypeError('offline'));
  await expect(launch()).rejects.toThrow(ApiError);
  expect(store().launching).toBeNull();
  await launch();
  expect(store().launching?.error).toMatch(/^Нет сети/);
});

test.each(['javascript:alert(1)', 'file:///etc/passwd', 'http://client.example/chats', 'no address'])(
  'a page from %s is refused, also from the cache',
  async (url) => {
    vi.stubGlobal('location', { origin: 'http://client.example' });
    server.open
      .mockResolvedValueOnce(createResponse({ url }))
      .mockRejectedValueOnce(new TypeError('offline'));
    await expect(launch()).rejects.toThrow(ApiError);
    saved.copy = { url };
    await expect(launch()).rejects.toThrow(ApiError);
    expect(store()).toMatchObject({ launching: null, entries: [] });
  },
);

test('offline, the cached copy opens without asking for consent', async () => {
  const copy = { url: 'https://a.example/', mode: 'fullscreen', botName: 'Бот', startParam: 'old' };
  Object.assign(saved, { consents: null, copy: copy as MiniAppCachedSession });
  server.open.mockRejectedValue(new TypeError('offline'));
  await openMiniApp({ botUserId: 'bot', source: 'link', startParam: 'new' });
  const { session } = store().entries[0]!;
  expect(session).toMatchObject({ ...copy, startParam: 'new', source: 'link', botUserId: 'bot' });
  expect(session.sessionId).toMatch(/^offline-/);
  expect(cache.remember).toHaveBeenCalledWith('bot', null);
});

test('for bots that allow it, a copy is cached shortly after the page has opened', async () => {
  vi.useFakeTimers();
  server.open.mockResolvedValue(createResponse({ bot: { ...createResponse().bot, offlineCache: true } }));
  await launch();
  expect(cache.remember).toHaveBeenCalledWith('bot', expect.objectContaining({ initData: 'signed' }));
  expect(cache.refresh).not.toHaveBeenCalled();
  vi.advanceTimersByTime(4000);
  expect(cache.refresh).toHaveBeenCalledTimes(1);

  store().closeAll();
  await launch();
  setActiveAccountScope('boris');
  vi.advanceTimersByTime(4000);
  expect(cache.refresh).toHaveBeenCalledTimes(1);
});

test.each([
  ['cancelled by the user', () => store().clearLaunching()],
  ['of a user who has signed out', () => setActiveAccountScope('boris')],
  ['interrupted by the decoy PIN', () => setDecoyMode(true)],
])('a launch %s opens nothing', async (_name, interrupt) => {
  for (const outcome of [createResponse(), new ApiError(500, null)]) {
    server.open.mockImplementationOnce(async () => {
      interrupt();
      // The next user's first launch gets the same id.
      store().startLaunching({ botUserId: 'other', botName: null, botAvatarUri: null });
      if (outcome instanceof Error) throw outcome;
      return outcome;
    });
    await launch();
    expect(store()).toMatchObject({ entries: [], launching: { botUserId: 'other' } });
    setDecoyMode(false);
    setActiveAccountScope('anna');
  }
});

test('the terms are accepted once, for all mini apps', async () => {
  saved.consents = '{"not": "a list"}';
  server.open.mockResolvedValue(createResponse());
  server.accept.mockRejectedValue(new Error('offline'));
  const first = launch();
  await vi.waitFor(() => expect(consentRequest()).not.toBeNull());
  const second = launch();
  await first; // the second dialog has declined the first
  expect(store().entries).toEqual([]);
  await vi.waitFor(() => expect(consentRequest()).not.toBeNull());
  consentRequest()?.resolve(false);
  await second;
  expect([store().entries, saved.consents]).toEqual([[], '{"not": "a list"}']);

  const third = launch();
  await vi.waitFor(() => expect(consentRequest()).not.toBeNull());
  consentRequest()?.resolve(true);
  await third;
  expect([store().entries.length, consentRequest(), saved.consents]).toEqual([1, null, '["*"]']);
});

test('terms accepted on another device count here, and a loading screen is shown during the request', async () => {
  saved.consents = null;
  server.hasAccepted.mockImplementation(async () => store().launching !== null);
  server.open.mockResolvedValue(createResponse());
  await launch();
  expect([store().entries.length, saved.consents, server.accept.mock.calls.length]).toEqual([1, '["*"]', 0]);
});

test('the desktop shell opens a separate window if it can', async () => {
  const openMiniAppWindow = vi.fn().mockResolvedValueOnce(true).mockRejectedValueOnce(new Error('no'));
  vi.stubGlobal('window', { kestrupDesktop: { openMiniAppWindow } });
  server.open.mockResolvedValue(createResponse());
  await launch();
  expect([openMiniAppWindow.mock.calls[0]?.[0], store().entries.length]).toEqual([
    expect.objectContaining({ sessionId: 's' }),
    0,
  ]);
  await launch();
  expect(store().entries).toHaveLength(1);
});

/** Taps a button the way the alert host does. */
function press(button: 'Отмена' | 'Закрыть') {
  const [alert] = useAppAlertStore.getState().queue;
  useAppAlertStore.getState().shift();
  alert?.buttons.find(({ text }) => text === button)?.onPress?.();
}
const waitForAlert = () => vi.waitFor(() => expect(useAppAlertStore.getState().queue).toHaveLength(1));
/** Gives each launch its own session: "<bot> <number>". */
function serveSessions() {
  let count = 0;
  server.open.mockImplementation(async ({ botUserId }: MiniAppLaunchRequest) =>
    createResponse({
      sessionId: `${botUserId} ${++count}`,
      bot: { ...createResponse().bot, messengerUserId: botUserId },
    }),
  );
}
const getOpenSessions = () => [store().entries.map(({ session }) => session.sessionId), store().activeId];

test('the button that opened an app restores it as it was, another button of the bot replaces it', async () => {
  serveSessions();
  const button = { botUserId: 'a', source: 'inline', chatId: 'c', messageId: 'm', buttonIndex: 0 } as const;
  await openMiniApp(button);
  store().updateUi({ ready: true, closingConfirmation: true });
  await openMiniApp({ botUserId: 'b', source: 'main' });
  store().minimize();
  await openMiniApp({ ...button, startParam: '', botAvatarUri: 'a.png' });
  expect([...getOpenSessions(), store().minimized]).toEqual([['b 2', 'a 1'], 'a 1', false]);
  expect(store().entries[1]?.ui.ready).toBe(true);

  for (const [change, expectedSession] of [
    [{ buttonIndex: 1 }, 'a 3'],
    [{ buttonIndex: 1, startParam: 'x' }, 'a 4'],
  ] as const) {
    const launched = openMiniApp({ ...button, ...change });
    await waitForAlert();
    press('Закрыть');
    await launched;
    expect(store().activeId).toBe(expectedSession);
    store().updateUi({ closingConfirmation: true });
  }
});

test('an expired page is replaced by a new one, if that can be loaded', async () => {
  vi.useFakeTimers();
  serveSessions();
  await launch();
  store().minimize();
  vi.advanceTimersByTime(60 * 60_000);
  server.open.mockRejectedValueOnce(new TypeError('offline'));
  await launch();
  expect([...getOpenSessions(), store().minimized]).toEqual([['bot 1'], 'bot 1', false]);
  await launch();
  expect(getOpenSessions()).toEqual([['bot 2'], 'bot 2']);
});

test('an app that has to close for another one is shown with a confirmation, and may stay', async () => {
  serveSessions();
  for (const botUserId of ['a', 'b', 'c']) await openMiniApp({ botUserId, source: 'main' });
  store().updateUi({ closingConfirmation: true }, 'a 1');
  store().minimize();
  const openFourth = () => openMiniApp({ botUserId: 'd', source: 'main' });
  let launched = openFourth();
  await waitForAlert();
  expect([...getOpenSessions(), store().minimized]).toEqual([['b 2', 'c 3', 'a 1'], 'a 1', false]);
  press('Отмена');
  await launched;
  expect(getOpenSessions()).toEqual([['b 2', 'c 3', 'a 1'], 'a 1']);

  store().updateUi({ closingConfirmation: true }, 'b 2');
  launched = openFourth();
  await waitForAlert();
  press('Закрыть');
  await launched;
  expect(getOpenSessions()).toEqual([['c 3', 'a 1', 'd 5'], 'd 5']);
});

test('a cached copy is restored while offline, and replaced by the page itself once online', async () => {
  saved.copy = { url: 'https://a.example/', mode: '' };
  server.open.mockRejectedValue(new TypeError('offline'));
  await launch();
  const copySessionId = store().activeId;
  store().minimize();
  await launch(); // the device believes it is online
  expect([store().activeId, store().minimized, server.open.mock.calls.length]).toEqual([
    copySessionId,
    false,
    2,
  ]);
  useConnectionStore.setState({ isOnline: false });
  await launch();
  expect(server.open).toHaveBeenCalledTimes(2);
  useConnectionStore.setState({ isOnline: true });
  server.open.mockResolvedValue(createResponse());
  await launch();
  expect(getOpenSessions()).toEqual([['s'], 's']);
});

test('an app that closes on its own dismisses the confirmation and counts as closed', async () => {
  serveSessions();
  await openMiniApp({ botUserId: 'a', source: 'main' });
  store().updateUi({ closingConfirmation: true });
  const closed = closeMiniApp('a 1');
  await waitForAlert();
  expect(store().entries).toHaveLength(1);
  await closeMiniApp('a 1', { skipConfirm: true });
  useAppAlertStore.getState().withdraw('a 1');
  expect([await closed, store().entries]).toEqual([true, []]);
});
