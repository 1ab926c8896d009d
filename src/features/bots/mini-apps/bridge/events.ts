/** Handlers for the events that mini app pages send, by event name. */
import { isOwnApiUrl, miniAppStorage, sendMiniAppData } from '@/api/mini-apps-api';
import {
  addMiniAppToHomeScreen,
  canAddMiniAppToHomeScreen,
  getMiniAppHomeScreenStatus,
} from '@/features/mini-app-launch/home-screen';
import type { MiniAppUi } from '@/store/mini-app-store';
import { DEFAULT_MINI_APP_UI, selectMiniAppEntry, useMiniAppStore } from '@/store/mini-app-store';
import { toast } from '@/store/toast';
import { hapticMiniApp } from '@/ui/haptics';
import type { MiniAppBridgeContext, SourcePage } from './context';
import {
  type EventFields,
  parseBottomButton,
  parseColor,
  parseEventFields,
  parsePopupButtons,
  parseUsersRequest,
  textOf,
} from './event-fields';
import { isInView } from './in-view';
import { type MediaKind, requestMediaAccess } from './media-grants';
import { miniAppThemeParams } from './theme-params';
import { throttleDialog } from './throttle-dialog';

const MAX_FEED_TEXT = 2000;
const STORAGE_METHODS = ['saveStorageValue', 'getStorageValues', 'deleteStorageValues', 'getStorageKeys'];

interface PageEvent {
  context: MiniAppBridgeContext;
  page: SourcePage;
  fields: EventFields;
  /** The state when the event arrived. */
  ui: MiniAppUi;
  setUi(changes: Partial<MiniAppUi>): void;
  /** Reaches only the page that sent the event. */
  answer(eventType: string, eventData?: object): void;
}

const tellTheme = ({ answer }: PageEvent) => answer('theme_changed', { theme_params: miniAppThemeParams() });
const tellSafeArea = ({ context, answer }: PageEvent) => answer('safe_area_changed', context.safeArea);
const tellContentSafeArea = ({ context, answer }: PageEvent) =>
  answer('content_safe_area_changed', context.contentSafeArea);
const tellViewport = (
  { context: { viewport }, answer }: PageEvent,
  isExpanded: boolean = viewport.isExpanded,
) => answer('viewport_changed', { height: viewport.height, is_expanded: isExpanded, is_state_stable: true });

const EVENTS: Record<string, (event: PageEvent) => unknown> = {
  // Everything sent earlier was lost: the page only starts listening now.
  iframe_ready(event) {
    tellTheme(event);
    tellViewport(event);
    tellSafeArea(event);
    tellContentSafeArea(event);
  },
  web_app_ready: ({ setUi }) => setUi({ ready: true }),

  web_app_expand(event) {
    event.setUi({ expanded: true });
    tellViewport(event, true);
  },
  web_app_request_fullscreen({ ui, setUi, answer }) {
    if (ui.fullscreen) return answer('fullscreen_failed', { error: 'ALREADY_FULLSCREEN' });
    setUi({ fullscreen: true, expanded: true });
    answer('fullscreen_changed', { is_fullscreen: true });
  },
  web_app_exit_fullscreen({ setUi, answer }) {
    setUi({ fullscreen: false });
    answer('fullscreen_changed', { is_fullscreen: false });
  },
  web_app_close: ({ context }) => context.close(true),
  web_app_setup_closing_behavior: ({ fields, setUi }) =>
    setUi({ closingConfirmation: fields.need_confirmation === true }),
  web_app_setup_swipe_behavior: ({ fields, setUi }) =>
    setUi({ verticalSwipes: fields.allow_vertical_swipe !== false }),
  __kp_scroll: ({ context, fields }) => context.setScrolledToTop(fields.at_top === true),

  web_app_setup_main_button: ({ fields, ui, setUi }) =>
    setUi({ mainButton: parseBottomButton(fields, ui.mainButton) }),
  web_app_setup_secondary_button: ({ fields, ui, setUi }) =>
    setUi({ secondaryButton: parseBottomButton(fields, ui.secondaryButton) }),
  web_app_setup_back_button: ({ fields, setUi }) => setUi({ backButtonVisible: fields.is_visible === true }),
  web_app_setup_settings_button: ({ fields, setUi }) =>
    setUi({ settingsButtonVisible: fields.is_visible === true }),

  web_app_set_header_color: ({ fields, setUi }) => setUi({ headerColor: parseColor(fields) }),
  web_app_set_background_color: ({ fields, setUi }) => setUi({ backgroundColor: parseColor(fields) }),
  web_app_set_bottom_bar_color: ({ fields, setUi }) => setUi({ bottomBarColor: parseColor(fields) }),
  web_app_request_theme: tellTheme,
  web_app_request_viewport: (event) => tellViewport(event),
  web_app_request_safe_area: tellSafeArea,
  web_app_request_content_safe_area: tellContentSafeArea,
  web_app_trigger_haptic_feedback({ context, fields }) {
    if (!isInView(context.session.sessionId)) return;
    const kind = textOf(fields.type);
    hapticMiniApp(kind, textOf(kind === 'impact' ? fields.impact_style : fields.notification_type));
  },

  async web_app_open_popup({ context, fields, answer }) {
    const buttons = parsePopupButtons(fields);
    const id = await context.showPopup(textOf(fields.title), textOf(fields.message), buttons);
    answer('popup_closed', { button_id: id });
  },
  web_app_open_link({ context, fields }) {
    const url = textOf(fields.url);
    if (/^https?:\/\//i.test(url)) context.openExternalLink(url);
  },
  web_app_open_tg_link: ({ context, fields }) => context.openInternalLink(textOf(fields.path_full)),

  async web_app_data_send({ context: { session, close }, page, fields: { data } }) {
    if (session.source !== 'keyboard' || !page.isLaunched || typeof data !== 'string') return;
    // The protocol has no response for this event, and the mini app closes either way.
    await sendMiniAppData(session.sessionId, data).catch(() =>
      toast('Не удалось отправить данные боту — попробуйте ещё раз'),
    );
    close(true);
  },
  async web_app_share_to_feed({ context, fields, answer }) {
    const text = textOf(fields.text).trim();
    const isFit = text !== '' && text.length <= MAX_FEED_TEXT;
    answer('feed_shared', { status: isFit ? await context.shareToFeed(text) : 'failed' });
  },
  async web_app_request_users({ context, page, fields, answer }) {
    if (!isOwnApiUrl(page.origin)) return;
    const { req_id } = fields;
    answer('users_request_opened', { req_id });
    const users = await context.requestUsers(parseUsersRequest(fields));
    answer(
      'users_requested',
      users?.length ? { req_id, status: 'shared', users } : { req_id, status: 'cancelled' },
    );
  },
  async web_app_invoke_custom_method({ context: { session }, page, fields, answer }) {
    const { req_id, params } = fields;
    const method = textOf(fields.method);
    const tell = (outcome: object) => answer('custom_method_invoked', { req_id, ...outcome });
    if (!page.isLaunched || !STORAGE_METHODS.includes(method)) return tell({ error: 'UNSUPPORTED' });
    try {
      tell({ result: await miniAppStorage(session.botUserId, method, params ?? {}) });
    } catch (error) {
      tell({ error: error instanceof Error ? error.message : 'STORAGE_ERROR' });
    }
  },
  async __kp_media_request({ context, page, fields: { id, video, audio } }) {
    if (typeof id !== 'number') return;
    const kinds: MediaKind[] = [];
    if (video === true) kinds.push('camera');
    if (audio === true) kinds.push('microphone');
    context.answerMediaRequest(id, await requestMediaAccess(context, page.origin, kinds), page.origin);
  },

  async web_app_add_to_home_screen({ context: { session }, answer }) {
    const { sessionId } = session;
    const isOpen = () => selectMiniAppEntry(useMiniAppStore.getState(), sessionId) !== null;
    const ask = () => addMiniAppToHomeScreen(session, () => isOpen() && answer('home_screen_added'));
    const isAsked = canAddMiniAppToHomeScreen() && (await throttleDialog(sessionId, false, ask));
    if (!isAsked) answer('home_screen_failed', { error: 'UNSUPPORTED' });
  },
  async web_app_check_home_screen({ context: { session }, answer }) {
    answer('home_screen_checked', { status: await getMiniAppHomeScreenStatus(session.botUserId) });
  },
  web_app_request_write_access: ({ answer }) => answer('write_access_requested', { status: 'cancelled' }),
  web_app_request_phone: ({ answer }) => answer('phone_requested', { status: 'cancelled' }),
};

/** Resolves once the response has been sent. */
export async function handleBridgeEvent(
  context: MiniAppBridgeContext,
  eventType: string,
  eventData: unknown,
  page: SourcePage,
): Promise<void> {
  if (!Object.hasOwn(EVENTS, eventType)) return;
  const { sessionId } = context.session;
  const store = useMiniAppStore.getState();
  await EVENTS[eventType]!({
    context,
    page,
    fields: parseEventFields(eventData),
    ui: selectMiniAppEntry(store, sessionId)?.ui ?? DEFAULT_MINI_APP_UI,
    setUi: (changes) => store.updateUi(changes, sessionId),
    answer: (type, data) => context.send(type, data, page.origin),
  });
}
