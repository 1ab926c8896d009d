/** Handlers for the events that mini app pages send, by event name. */
import { isOwnApiUrl, miniAppStorage, sendMiniAppData } from '@/api/mini-apps-api';
import { AccountChangedError } from '@/core/current-account';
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
  asString,
  type EventFields,
  parseBottomButton,
  parseColor,
  parseEventFields,
  parsePopupButtons,
  parseUsersRequest,
} from './event-fields';
import { isInView } from './in-view';
import { type MediaKind, requestMediaAccess } from './media-grants';
import { miniAppThemeParams } from './theme-params';
import { throttleDialog } from './throttle-dialog';

const MAX_FEED_TEXT_LENGTH = 2000;
const STORAGE_METHODS = ['saveStorageValue', 'getStorageValues', 'deleteStorageValues', 'getStorageKeys'];

interface PageEvent {
  context: MiniAppBridgeContext;
  page: SourcePage;
  fields: EventFields;
  /** The state when the event arrived. */
  ui: MiniAppUi;
  setUi(changes: Partial<MiniAppUi>): void;
  /** Reaches only the page that sent the event. */
  respond(eventType: string, eventData?: object): void;
}

const sendTheme = ({ respond }: PageEvent) =>
  respond('theme_changed', { theme_params: miniAppThemeParams() });
const sendSafeArea = ({ context, respond }: PageEvent) => respond('safe_area_changed', context.safeArea);
const sendContentSafeArea = ({ context, respond }: PageEvent) =>
  respond('content_safe_area_changed', context.contentSafeArea);
const sendViewport = (
  { context: { viewport }, respond }: PageEvent,
  isExpanded: boolean = viewport.isExpanded,
) => respond('viewport_changed', { height: viewport.height, is_expanded: isExpanded, is_state_stable: true });

const EVENT_HANDLERS: Record<string, (event: PageEvent) => unknown> = {
  // Everything sent earlier was lost: the page only starts listening now.
  iframe_ready(event) {
    sendTheme(event);
    sendViewport(event);
    sendSafeArea(event);
    sendContentSafeArea(event);
  },
  web_app_ready: ({ setUi }) => setUi({ ready: true }),

  web_app_expand(event) {
    event.setUi({ expanded: true });
    sendViewport(event, /* isExpanded */ true);
  },
  web_app_request_fullscreen({ ui, setUi, respond }) {
    if (ui.fullscreen) return respond('fullscreen_failed', { error: 'ALREADY_FULLSCREEN' });
    setUi({ fullscreen: true, expanded: true });
    respond('fullscreen_changed', { is_fullscreen: true });
  },
  web_app_exit_fullscreen({ setUi, respond }) {
    setUi({ fullscreen: false });
    respond('fullscreen_changed', { is_fullscreen: false });
  },
  web_app_close: ({ context }) => context.close({ skipConfirm: true }),
  web_app_setup_closing_behavior: ({ fields, setUi }) =>
    setUi({ closingConfirmation: fields.need_confirmation === true }),
  web_app_setup_swipe_behavior: ({ fields, setUi }) =>
    setUi({ verticalSwipes: fields.allow_vertical_swipe !== false }),
  // Events with this prefix come from `page-scripts.ts`, not from the mini app itself.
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
  web_app_request_theme: sendTheme,
  web_app_request_viewport: (event) => sendViewport(event),
  web_app_request_safe_area: sendSafeArea,
  web_app_request_content_safe_area: sendContentSafeArea,
  web_app_trigger_haptic_feedback({ context, fields }) {
    if (!isInView(context.session.sessionId)) return;
    const kind = asString(fields.type);
    hapticMiniApp(kind, asString(kind === 'impact' ? fields.impact_style : fields.notification_type));
  },

  async web_app_open_popup({ context, fields, respond }) {
    const buttons = parsePopupButtons(fields);
    const id = await context.showPopup(asString(fields.title), asString(fields.message), buttons);
    respond('popup_closed', { button_id: id });
  },
  web_app_open_link({ context, fields }) {
    const url = asString(fields.url);
    if (/^https?:\/\//i.test(url)) context.openExternalLink(url);
  },
  web_app_open_tg_link: ({ context, fields }) => context.openInternalLink(asString(fields.path_full)),

  async web_app_data_send({ context: { session, close }, page, fields: { data } }) {
    if (session.source !== 'keyboard' || !page.isLaunchPage || typeof data !== 'string') return;
    // The protocol has no response for this event, and the mini app closes either way.
    try {
      await sendMiniAppData(session.sessionId, data);
    } catch (error) {
      if (error instanceof AccountChangedError) return;
      toast('Не удалось отправить данные боту — попробуйте ещё раз');
    }
    close({ skipConfirm: true });
  },
  async web_app_share_to_feed({ context, fields, respond }) {
    const text = asString(fields.text).trim();
    const isValid = text !== '' && text.length <= MAX_FEED_TEXT_LENGTH;
    respond('feed_shared', { status: isValid ? await context.shareToFeed(text) : 'failed' });
  },
  async web_app_request_users({ context, page, fields, respond }) {
    if (!isOwnApiUrl(page.origin)) return;
    const { req_id } = fields;
    respond('users_request_opened', { req_id });
    const users = await context.requestUsers(parseUsersRequest(fields));
    respond(
      'users_requested',
      users?.length ? { req_id, status: 'shared', users } : { req_id, status: 'cancelled' },
    );
  },
  async web_app_invoke_custom_method({ context: { session }, page, fields, respond }) {
    const { req_id, params } = fields;
    const method = asString(fields.method);
    const sendResult = (outcome: object) => respond('custom_method_invoked', { req_id, ...outcome });
    if (!page.isLaunchPage || !STORAGE_METHODS.includes(method)) return sendResult({ error: 'UNSUPPORTED' });
    try {
      sendResult({ result: await miniAppStorage(session.botUserId, method, params ?? {}) });
    } catch (error) {
      sendResult({ error: error instanceof Error ? error.message : 'STORAGE_ERROR' });
    }
  },
  async __kp_media_request({ context, page, fields: { id, video, audio } }) {
    if (typeof id !== 'number') return;
    const kinds: MediaKind[] = [];
    if (video === true) kinds.push('camera');
    if (audio === true) kinds.push('microphone');
    context.answerMediaRequest(id, await requestMediaAccess(context, page, kinds), page.origin);
  },

  async web_app_add_to_home_screen({ context: { session }, respond }) {
    const { sessionId } = session;
    const isOpen = () => selectMiniAppEntry(useMiniAppStore.getState(), sessionId) !== null;
    const addShortcut = () => addMiniAppToHomeScreen(session, () => isOpen() && respond('home_screen_added'));
    const wasRequested =
      canAddMiniAppToHomeScreen() &&
      (await throttleDialog(sessionId, /* refusedResult */ false, addShortcut));
    if (!wasRequested) respond('home_screen_failed', { error: 'UNSUPPORTED' });
  },
  async web_app_check_home_screen({ context: { session }, respond }) {
    respond('home_screen_checked', { status: await getMiniAppHomeScreenStatus(session.botUserId) });
  },
  // Neither is ever granted: the mini app gets the same response as if the user had declined.
  web_app_request_write_access: ({ respond }) => respond('write_access_requested', { status: 'cancelled' }),
  web_app_request_phone: ({ respond }) => respond('phone_requested', { status: 'cancelled' }),
};

/** Resolves once the response has been sent. */
export async function handleBridgeEvent(
  context: MiniAppBridgeContext,
  eventType: string,
  eventData: unknown,
  page: SourcePage,
): Promise<void> {
  if (!Object.hasOwn(EVENT_HANDLERS, eventType)) return;
  const { sessionId } = context.session;
  const store = useMiniAppStore.getState();
  await EVENT_HANDLERS[eventType]!({
    context,
    page,
    fields: parseEventFields(eventData),
    ui: selectMiniAppEntry(store, sessionId)?.ui ?? DEFAULT_MINI_APP_UI,
    setUi: (changes) => store.updateUi(changes, sessionId),
    respond: (type, data) => context.send(type, data, page.origin),
  });
}
