/** What a mini app asks for, and what it is told. */

export interface MiniAppUsersRequest {
  /** 1 to 100 */
  maxQuantity: number;
  title: string;
  buttonText: string;
  excludeUserIds?: string[];
}

/** Somebody whom the user has picked. */
export interface MiniAppSharedUser {
  id: string;
  /** Left out for people without one. */
  username?: string;
  display_name: string;
}

/** A bot as its platform describes it. What is absent is not set. */
export interface BotInfo {
  messengerUserId?: string;
  name?: string;
  username?: string;
  description?: string;
  userCount?: number;
  privacyPolicyUrl?: string;
  commands?: BotCommand[];
  /** "web_app": opens the bot's mini app. */
  menuButton?: { type: string; text: string };
  /** Only whether there is one counts. */
  mainApp?: unknown;
  /** The bot answers inline queries. */
  inline?: { placeholder?: string };
  /** It can be called by a mention in chats without it. */
  guestEnabled?: boolean;
  readsAllGroupMessages?: boolean;
  /** A chat with it is divided into threads, shown in the side panel or in the bar. */
  threadsEnabled?: boolean;
  threadsSidebarMode?: boolean;
  /** Only false forbids it. */
  usersCanCreateThreads?: boolean;
}

export interface BotCommand {
  /** Without "/". */
  command: string;
  description: string;
  /** "private", "group", "group_admins", "space"; absent: everywhere. */
  scopes?: string[];
}

export interface BotThread {
  id: string;
  title: string;
  createdAt: string;
}

/** What a bot says to a press on a button. */
export interface BotCallbackAnswer {
  text?: string;
  show_alert?: boolean;
}

export interface InlineResult {
  id: string;
  title: string;
  description?: string;
  thumbnailUrl?: string;
  /** What is sent when the result is chosen. */
  text: string;
}

export interface InlineQueryAnswer {
  queryId: string;
  results: InlineResult[];
  placeholder?: string;
}

/** Which bot answers in the user's name, and where: in a chat, in a space, or everywhere else. */
export interface SecretaryRule {
  /** Null: nobody answers there. */
  botUserId: string | null;
  spaceId: string | null;
  conversationId: string | null;
}

export interface SecretariesSettings {
  paused: boolean;
  rules: SecretaryRule[];
  /** Bots that can be chosen. */
  botUserIds: string[];
}

export interface MiniAppLaunchRequest {
  botUserId: string;
  /** Its main app, that of its menu button, of a button below a message or in place of the keyboard, or a link. */
  source: 'main' | 'menu' | 'inline' | 'keyboard' | 'link';
  chatId?: string;
  messageId?: string;
  buttonIndex?: number;
  startParam?: string;
  /** Shown while the app is on its way. */
  botAvatarUri?: string | null;
}

/** Colours are "#RRGGBB". */
export interface MiniAppLaunchLook {
  header: string;
  bg: string;
  /** The path of a drawing in a box of 512 × 512. */
  icon: string;
}

export interface MiniAppLaunchScreen {
  light: MiniAppLaunchLook;
  dark: MiniAppLaunchLook;
  /** The system's navigation bar stays. */
  navBarAlways: boolean;
}

/** What the server answers to a launch. */
export interface OpenedMiniApp {
  sessionId: string;
  /** Absolute, or on the host of the API. */
  url: string;
  /** "compact", "fullscreen"; anything else is a tall sheet. */
  mode: string;
  initData: string;
  startParam?: string;
  launchScreen: MiniAppLaunchScreen | null;
  bot: {
    messengerUserId: string;
    name: string;
    username: string;
    privacyPolicyUrl?: string;
    offlineCache: boolean;
  };
}

export interface MiniAppSession extends Pick<OpenedMiniApp, 'sessionId' | 'url' | 'mode' | 'initData'> {
  /** What has opened it: the same button brings it back. */
  request: MiniAppLaunchRequest;
  startParam?: string;
  source: MiniAppLaunchRequest['source'];
  chatId: string | null;
  botUserId: string;
  botName: string;
  botUsername: string;
  privacyPolicyUrl: string | null;
  botAvatarUri: string | null;
  offlineCache?: boolean;
  launchScreen: MiniAppLaunchScreen | null;
}

/** What a start without a connection needs. */
export type MiniAppCachedSession = Pick<
  MiniAppSession,
  | 'url'
  | 'mode'
  | 'initData'
  | 'startParam'
  | 'botName'
  | 'botUsername'
  | 'botAvatarUri'
  | 'privacyPolicyUrl'
  | 'launchScreen'
>;

/** Below the page of a mini app. */
export interface MiniAppBottomButton {
  isVisible: boolean;
  isActive: boolean;
  isProgressVisible: boolean;
  text: string;
  /** Null: the theme's. */
  color: string | null;
  textColor: string | null;
  position?: string;
}
