/** Requests of mini apps, and the data they receive. */

export interface MiniAppUsersRequest {
  /** 1 to 100 */
  maxQuantity: number;
  title: string;
  buttonText: string;
  excludeUserIds?: string[];
}

/** A user who was picked. */
export interface MiniAppSharedUser {
  id: string;
  /** Omitted for users without one. */
  username?: string;
  display_name: string;
}

/** A bot as its platform describes it. Absent fields are not set. */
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
  /** Only its presence matters. */
  mainApp?: unknown;
  /** The bot supports inline queries. */
  inline?: { placeholder?: string };
  /** The bot can be mentioned in chats it is not a member of. */
  guestEnabled?: boolean;
  readsAllGroupMessages?: boolean;
  /** Chats with the bot are divided into threads, displayed in the side panel or in the bar. */
  threadsEnabled?: boolean;
  threadsSidebarMode?: boolean;
  /** Only false forbids it. */
  usersCanCreateThreads?: boolean;
}

export interface BotCommand {
  /** Without the "/". */
  command: string;
  description: string;
  /** "private", "group", "group_admins", "space"; everywhere if absent. */
  scopes?: string[];
}

export interface BotThread {
  id: string;
  title: string;
  createdAt: string;
}

/** A bot's response to a tapped button. */
export interface BotCallbackAnswer {
  text?: string;
  show_alert?: boolean;
}

export interface InlineResult {
  id: string;
  title: string;
  description?: string;
  thumbnailUrl?: string;
  /** Sent when the result is chosen. */
  text: string;
}

export interface InlineQueryAnswer {
  queryId: string;
  results: InlineResult[];
  placeholder?: string;
}

/** Which bot replies on the user's behalf, and where: in a chat, in a space, or everywhere else. */
export interface SecretaryRule {
  /** Null: no one replies there. */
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
  /** The main app, the app of a menu, inline or keyboard button, or a link. */
  source: 'main' | 'menu' | 'inline' | 'keyboard' | 'link';
  chatId?: string;
  messageId?: string;
  buttonIndex?: number;
  startParam?: string;
  /** Displayed while the app is loading. */
  botAvatarUri?: string | null;
}

/** Colours are "#RRGGBB". */
export interface MiniAppLaunchColors {
  header: string;
  bg: string;
  /** Path data of an icon in a box of 512 × 512. */
  icon: string;
}

export interface MiniAppLaunchScreen {
  light: MiniAppLaunchColors;
  dark: MiniAppLaunchColors;
  /** Keeps the system's navigation bar visible. */
  navBarAlways: boolean;
}

/** The server's response to a launch. */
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
  /** What opened the app: the same button brings it back. */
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

/** The data needed to start offline. */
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

/** A button below a mini app's page. */
export interface MiniAppBottomButton {
  isVisible: boolean;
  isActive: boolean;
  isProgressVisible: boolean;
  text: string;
  /** Null for the theme's colour. */
  color: string | null;
  textColor: string | null;
  position?: string;
}
