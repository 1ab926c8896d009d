import { beforeEach, expect, test, vi } from 'vitest';
import type { MiniAppSession } from '@/model/types/bots';
import { settings } from '@/settings';
import { useMediaToastStore } from '@/store/media-toast-store';
import { type MiniAppUi, useMiniAppStore } from '@/store/mini-app-store';
import { DarkPalette } from '@/ui/theme/palettes';
import type { MiniAppBridgeContext, SourcePage } from './context';
import { handleBridgeEvent } from './events';

const api = vi.hoisted(() => ({ storage: vi.fn(), data: vi.fn() }));
vi.mock('@/api/mini-apps-api', async (original) => ({
  ...(await original<typeof import('@/api/mini-apps-api')>()),
  miniAppStorage: api.storage,
  sendMiniAppData: api.data,
}));
vi.mock('react-native', () => ({
  Appearance: { getColorScheme: () => 'dark', addChangeListener() {} },
}));

const HOME = 'https://bot.example';
const API = new URL(settings.apiBaseUrl).origin;
const EDGES = { top: 1, bottom: 2, left: 3, right: 4 };
const CONTENT_EDGES = { top: 52, bottom: 0, left: 0, right: 0 };

let sent: unknown[];
let context: MiniAppBridgeContext;

beforeEach(() => {
  vi.clearAllMocks();
  useMiniAppStore.getState().closeAll();
  const session = {
    sessionId: 's',
    botUserId: 'bot',
    botName: 'Бот',
    source: 'keyboard',
    mode: 'compact',
  } as MiniAppSession;
  useMiniAppStore.getState().open(session);
  sent = [];
  context = {
    session,
    send: (type, data, origin) => sent.push([type, data, origin].filter((part) => part !== undefined)),
    close: vi.fn(),
    openExternalLink: vi.fn(),
    openInternalLink: vi.fn(),
    showPopup: vi.fn(async () => null),
    viewport: { height: 400, isExpanded: false },
    safeArea: EDGES,
    contentSafeArea: CONTENT_EDGES,
    setScrolledToTop: vi.fn(),
    requestUsers: vi.fn(async () => null),
    shareToFeed: vi.fn(async () => 'published' as const),
    answerMediaRequest: vi.fn(),
  };
});

const sendEvent = (eventType: string, data?: unknown, { origin = HOME, isLaunchPage = true } = {}) =>
  handleBridgeEvent(context, eventType, data, { origin, isLaunchPage });
const ui = () => useMiniAppStore.getState().entries[0]!.ui;

/** One character short of the limit, so that no emoji fits after it. */
const longestText = 'я'.repeat(63);
test.each<[string, unknown, Partial<MiniAppUi> | object]>([
  ['ready', undefined, { ready: true }],
  ['setup_back_button', { is_visible: true }, { backButtonVisible: true }],
  ['setup_back_button', '{"is_visible":true}', { backButtonVisible: true }],
  ['setup_settings_button', { is_visible: 'true' }, { settingsButtonVisible: false }],
  ['setup_closing_behavior', { need_confirmation: true }, { closingConfirmation: true }],
  ['setup_swipe_behavior', { allow_vertical_swipe: false }, { verticalSwipes: false }],
  ['setup_swipe_behavior', 'no JSON', { verticalSwipes: true }],
  ['set_header_color', { color: '#aAbBcC' }, { headerColor: '#aAbBcC' }],
  ['set_header_color', { color: 'red', color_key: 'bg_color' }, { headerColor: DarkPalette.background }],
  ['set_background_color', { color_key: 'constructor' }, { backgroundColor: null }],
  ['set_bottom_bar_color', { color_key: 'accent_text_color' }, { bottomBarColor: DarkPalette.accent }],
  [
    'setup_main_button',
    { is_visible: true, text: ` ${longestText}😀`, color: '#112233', text_color: 7, is_active: false },
    {
      mainButton: {
        isVisible: true,
        isActive: false,
        isProgressVisible: false,
        text: longestText,
        color: '#112233',
        textColor: null,
        position: undefined,
      },
    },
  ],
  [
    'setup_secondary_button',
    { text: '  ', is_progress_visible: true, position: 'top' },
    { secondaryButton: expect.objectContaining({ text: 'Отмена', isActive: true, position: 'top' }) },
  ],
])('%s with %j updates the UI state', async (event, data, changes) => {
  await sendEvent(`web_app_${event}`, data);
  expect(ui()).toMatchObject(changes);
  expect(sent).toEqual([]);
});

const viewport = (isExpanded: boolean) => [
  'viewport_changed',
  { height: 400, is_expanded: isExpanded, is_state_stable: true },
  HOME,
];
const theme = [
  'theme_changed',
  { theme_params: expect.objectContaining({ button_text_color: '#FFFFFF' }) },
  HOME,
];
const unsupported = ['custom_method_invoked', { req_id: '1', error: 'UNSUPPORTED' }, HOME];

test.each<[string, unknown, unknown[]]>([
  ['web_app_expand', undefined, [viewport(true)]],
  ['web_app_request_viewport', undefined, [viewport(false)]],
  ['web_app_request_theme', undefined, [theme]],
  ['web_app_request_safe_area', undefined, [['safe_area_changed', EDGES, HOME]]],
  ['web_app_request_content_safe_area', undefined, [['content_safe_area_changed', CONTENT_EDGES, HOME]]],
  ['web_app_exit_fullscreen', undefined, [['fullscreen_changed', { is_fullscreen: false }, HOME]]],
  ['web_app_request_write_access', undefined, [['write_access_requested', { status: 'cancelled' }, HOME]]],
  ['web_app_request_phone', undefined, [['phone_requested', { status: 'cancelled' }, HOME]]],
  ['web_app_add_to_home_screen', undefined, [['home_screen_failed', { error: 'UNSUPPORTED' }, HOME]]],
  ['web_app_check_home_screen', undefined, [['home_screen_checked', { status: 'unsupported' }, HOME]]],
  ['web_app_share_to_feed', { text: ' Да ' }, [['feed_shared', { status: 'published' }, HOME]]],
  ['web_app_share_to_feed', { text: 'д'.repeat(2001) }, [['feed_shared', { status: 'failed' }, HOME]]],
  ['web_app_invoke_custom_method', { req_id: '1', method: 'dropAll' }, [unsupported]],
  [
    'iframe_ready',
    undefined,
    [
      theme,
      viewport(false),
      ['safe_area_changed', EDGES, HOME],
      ['content_safe_area_changed', CONTENT_EDGES, HOME],
    ],
  ],
  ['toString', undefined, []],
])('%s with %j gets the expected responses', async (event, data, responses) => {
  await sendEvent(event, data);
  expect(sent).toEqual(responses);
});

test('a second request for full screen fails', async () => {
  await sendEvent('web_app_request_fullscreen');
  expect(ui()).toMatchObject({ fullscreen: true, expanded: true });
  await sendEvent('web_app_request_fullscreen');
  expect(sent).toEqual([
    ['fullscreen_changed', { is_fullscreen: true }, HOME],
    ['fullscreen_failed', { error: 'ALREADY_FULLSCREEN' }, HOME],
  ]);
});

test('a popup has at most three buttons, and a close button when the page defines none', async () => {
  vi.mocked(context.showPopup).mockResolvedValue('b');
  await sendEvent('web_app_open_popup', {
    title: 't',
    buttons: [{ id: 'a', text: 'A' }, 7, { type: 'ok' }, {}],
  });
  await sendEvent('web_app_open_popup', {});
  await sendEvent('web_app_open_popup', { buttons: [] });
  expect(vi.mocked(context.showPopup).mock.calls).toEqual([
    [
      't',
      '',
      [
        { id: 'a', type: 'default', text: 'A' },
        { id: '', type: 'default', text: '' },
        { id: '', type: 'ok', text: '' },
      ],
    ],
    ['', '', [{ id: '', type: 'close', text: '' }]],
    ['', '', [{ id: '', type: 'close', text: '' }]],
  ]);
  expect(sent[0]).toEqual(['popup_closed', { button_id: 'b' }, HOME]);
});

test('only links to web pages and profiles are opened', async () => {
  for (const url of ['HTTPS://a.example', 'tel:112', 'javascript:alert(1)'])
    await sendEvent('web_app_open_link', { url });
  await sendEvent('web_app_open_tg_link', { path_full: '/@bot' });
  expect(vi.mocked(context.openExternalLink).mock.calls).toEqual([['HTTPS://a.example']]);
  expect(context.openInternalLink).toHaveBeenCalledWith('/@bot');
});

test('only pages from our own API origin may request users, whatever mini app they are in', async () => {
  await sendEvent('web_app_request_users', { req_id: 'r' });
  expect(sent).toEqual([]);

  const users = [{ id: 'u', display_name: 'Уля' }];
  vi.mocked(context.requestUsers).mockResolvedValueOnce(users);
  for (const max_quantity of [2.7, 0, 500, '3']) {
    await sendEvent(
      'web_app_request_users',
      { req_id: 'r', max_quantity, exclude_user_ids: ['x', 7] },
      { origin: API },
    );
  }
  const requests = vi.mocked(context.requestUsers).mock.calls.map(([request]) => request);
  expect(requests.map(({ maxQuantity }) => maxQuantity)).toEqual([2, 1, 100, 10]);
  expect(requests[0]).toMatchObject({ title: '', buttonText: '', excludeUserIds: ['x'] });
  expect(sent.slice(0, 4)).toEqual([
    ['users_request_opened', { req_id: 'r' }, API],
    ['users_requested', { req_id: 'r', status: 'shared', users }, API],
    ['users_request_opened', { req_id: 'r' }, API],
    ['users_requested', { req_id: 'r', status: 'cancelled' }, API],
  ]);
});

test('only the launch page may use the storage and send data, and failures of either are reported', async () => {
  const untrustedPage = { origin: 'https://stranger.example', isLaunchPage: false };
  const storageRequest = { req_id: '1', method: 'getStorageValues', params: { keys: ['note'] } };
  await sendEvent('web_app_invoke_custom_method', storageRequest, untrustedPage);
  await sendEvent('web_app_data_send', { data: 'text' }, untrustedPage);
  expect([api.storage, api.data].map((call) => call.mock.calls.length)).toEqual([0, 0]);
  expect(context.close).not.toHaveBeenCalled();

  api.storage.mockResolvedValueOnce({ note: 'n' }).mockRejectedValueOnce(new Error('too much'));
  api.data.mockRejectedValueOnce(new Error('offline'));
  await sendEvent('web_app_invoke_custom_method', storageRequest);
  await sendEvent('web_app_invoke_custom_method', storageRequest);
  await sendEvent('web_app_data_send', { data: 'text' });
  expect(api.storage).toHaveBeenCalledWith('bot', 'getStorageValues', { keys: ['note'] });
  expect(sent).toEqual([
    ['custom_method_invoked', { req_id: '1', error: 'UNSUPPORTED' }, untrustedPage.origin],
    ['custom_method_invoked', { req_id: '1', result: { note: 'n' } }, HOME],
    ['custom_method_invoked', { req_id: '1', error: 'too much' }, HOME],
  ]);
  expect(api.data).toHaveBeenCalledWith('s', 'text');
  expect(context.close).toHaveBeenCalledWith({ skipConfirm: true });
  expect(useMediaToastStore.getState().message).toMatch(/^Не удалось отправить/);
});

test('camera and microphone permissions are remembered per origin, and the question names other sites', async () => {
  const requestMedia = (id: number, kinds: object, page?: SourcePage) =>
    sendEvent('__kp_media_request', { id, ...kinds }, page);
  vi.mocked(context.showPopup).mockResolvedValueOnce('deny').mockResolvedValue('allow');
  await requestMedia(1, { video: true }); // denied
  await requestMedia(2, { video: true }); // asked again and allowed
  await requestMedia(3, { video: true }); // remembered
  await requestMedia(4, { video: true, audio: true }); // asked for both
  await requestMedia(5, { audio: true }); // remembered
  const untrustedPage = { origin: 'https://stranger.example', isLaunchPage: false };
  await requestMedia(6, { audio: true }, untrustedPage); // asked for another origin
  await requestMedia(7, {}); // nothing to ask for
  expect(vi.mocked(context.answerMediaRequest).mock.calls.map(([id, isAllowed]) => [id, isAllowed])).toEqual(
    [1, 2, 3, 4, 5, 6, 7].map((id) => [id, id > 1]),
  );
  expect(vi.mocked(context.showPopup).mock.calls.map(([title]) => title)).toEqual([
    'Разрешить «Бот» доступ к камере?',
    'Разрешить «Бот» доступ к камере?',
    'Разрешить «Бот» доступ к камере и микрофону?',
    'Разрешить «https://stranger.example» доступ к микрофону?',
  ]);
});
