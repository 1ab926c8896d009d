import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { setDecoyMode } from '@/core/this-account';
import type { MiniAppCachedSession, OpenedMiniApp } from '@/model/types/bots';
import { ApiError } from '@/session/api-client';
import { settings } from '@/settings';
import { useMiniAppStore } from '@/store/mini-app-store';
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

const answer = (changes: Partial<OpenedMiniApp> = {}): OpenedMiniApp => ({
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
const question = () => useMiniAppConsentStore.getState().request;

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

test('shows itself while it comes, and opens with what the server has told', async () => {
  server.open.mockImplementation(async () => {
    expect(store().launching).toMatchObject({ botUserId: 'bot', error: null });
    return answer();
  });
  await launch();
  expect(store().launching).toBeNull();
  expect(store().entries[0]).toMatchObject({
    session: { url: `${settings.apiBaseUrl}/app?a=1`, botName: 'Бот', chatId: null, privacyPolicyUrl: null },
    ui: { expanded: false },
  });
  expect(cache.forget).toHaveBeenCalledWith('bot');
});

test('a refusal is for the caller, a broken line for the screen', async () => {
  server.open.mockRejectedValueOnce(new ApiError(403, null)).mockRejectedValueOnce(new TypeError('offline'));
  await expect(launch()).rejects.toThrow(ApiError);
  expect(store().launching).toBeNull();
  await launch();
  expect(store().launching?.error).toMatch(/^Нет сети/);
});

test.each(['javascript:alert(1)', 'file:///etc/passwd', 'http://client.example/chats', 'no address'])(
  'refuses a page from %s, also from a copy',
  async (url) => {
    vi.stubGlobal('location', { origin: 'http://client.example' });
    server.open.mockResolvedValueOnce(answer({ url })).mockRejectedValueOnce(new TypeError('offline'));
    await expect(launch()).rejects.toThrow(ApiError);
    saved.copy = { url };
    await expect(launch()).rejects.toThrow(ApiError);
    expect(store()).toMatchObject({ launching: null, entries: [] });
  },
);

test('without a connection the copy starts, and nobody is asked', async () => {
  const copy = { url: 'https://a.example/', mode: 'fullscreen', botName: 'Бот', startParam: 'old' };
  Object.assign(saved, { consents: null, copy: copy as MiniAppCachedSession });
  server.open.mockRejectedValue(new TypeError('offline'));
  await openMiniApp({ botUserId: 'bot', source: 'link', startParam: 'new' });
  const { session } = store().entries[0]!;
  expect(session).toMatchObject({ ...copy, startParam: 'new', source: 'link', botUserId: 'bot' });
  expect(session.sessionId).toMatch(/^offline-/);
  expect(cache.remember).toHaveBeenCalledWith('bot', null);
});

test('a copy is kept for bots that allow it, a moment after the page', async () => {
  vi.useFakeTimers();
  server.open.mockResolvedValue(answer({ bot: { ...answer().bot, offlineCache: true } }));
  await launch();
  expect(cache.remember).toHaveBeenCalledWith('bot', expect.objectContaining({ initData: 'signed' }));
  expect(cache.refresh).not.toHaveBeenCalled();
  vi.advanceTimersByTime(4000);
  expect(cache.refresh).toHaveBeenCalledTimes(1);

  await launch();
  setActiveAccountScope('boris');
  vi.advanceTimersByTime(4000);
  expect(cache.refresh).toHaveBeenCalledTimes(1);
});

test.each([
  ['closed by the user', () => store().clearLaunching()],
  ['of somebody who has signed out', () => setActiveAccountScope('boris')],
  ['behind the decoy PIN', () => setDecoyMode(true)],
])('nothing opens for a launch %s', async (_name, turn) => {
  for (const outcome of [answer(), new ApiError(500, null)]) {
    server.open.mockImplementationOnce(async () => {
      turn();
      // The next person's first launch has the same number.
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

test('the terms are asked for once, for all mini apps', async () => {
  saved.consents = '{"not": "a list"}';
  server.open.mockResolvedValue(answer());
  server.accept.mockRejectedValue(new Error('offline'));
  const first = launch();
  await vi.waitFor(() => expect(question()).not.toBeNull());
  const second = launch();
  await first; // the second question has answered the first one
  expect(store().entries).toEqual([]);
  await vi.waitFor(() => expect(question()).not.toBeNull());
  question()?.resolve(false);
  await second;
  expect([store().entries, saved.consents]).toEqual([[], '{"not": "a list"}']);

  const third = launch();
  await vi.waitFor(() => expect(question()).not.toBeNull());
  question()?.resolve(true);
  await third;
  expect([store().entries.length, question(), saved.consents]).toEqual([1, null, '["*"]']);
});

test('terms accepted on another device count here', async () => {
  saved.consents = null;
  server.hasAccepted.mockResolvedValue(true);
  server.open.mockResolvedValue(answer());
  await launch();
  expect([store().entries.length, saved.consents, server.accept.mock.calls.length]).toEqual([1, '["*"]', 0]);
});

test('the desktop shell opens a window of its own, if it can', async () => {
  const openMiniAppWindow = vi.fn().mockResolvedValueOnce(true).mockRejectedValueOnce(new Error('no'));
  vi.stubGlobal('window', { kestrupDesktop: { openMiniAppWindow } });
  server.open.mockResolvedValue(answer());
  await launch();
  expect([openMiniAppWindow.mock.calls[0]?.[0], store().entries.length]).toEqual([
    expect.objectContaining({ sessionId: 's' }),
    0,
  ]);
  await launch();
  expect(store().entries).toHaveLength(1);
});
