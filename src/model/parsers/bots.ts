import type {
  BotCallbackAnswer,
  BotCommand,
  BotInfo,
  BotThread,
  InlineQueryAnswer,
  InlineResult,
  MiniAppLaunchColors,
  MiniAppLaunchScreen,
  OpenedMiniApp,
  SecretariesSettings,
  SecretaryRule,
} from '../types/bots';
import {
  isFilled,
  isFlag,
  isInteger,
  isText,
  isTime,
  listOr,
  optional,
  or,
  orNull,
  type RecordParser,
  recordParser,
} from './parser';

const text = optional(isFilled);
const flag = optional(isFlag);

const parseCommand: RecordParser<BotCommand> = recordParser(
  { command: orNull(isFilled) },
  { description: or('', isText), scopes: listOr(undefined, orNull(isText)) },
);
const parseMenuButton = recordParser<{ type: string }, { text: string }>(
  { type: orNull(isFilled) },
  { text: or('', isText) },
);
const parseInlineSettings = recordParser<object, { placeholder?: string }>({}, { placeholder: text });

export const parseBotInfo: RecordParser<BotInfo> = recordParser(
  {},
  {
    messengerUserId: text,
    name: text,
    username: text,
    description: text,
    userCount: optional(isInteger),
    privacyPolicyUrl: text,
    commands: listOr(undefined, parseCommand),
    menuButton: (button) => parseMenuButton(button) ?? undefined,
    mainApp: (app) => app || undefined,
    inline: (inline) => parseInlineSettings(inline) ?? undefined,
    guestEnabled: flag,
    readsAllGroupMessages: flag,
    threadsEnabled: flag,
    threadsSidebarMode: flag,
    usersCanCreateThreads: flag,
  },
);

export const parseBotThread: RecordParser<BotThread> = recordParser(
  { id: orNull(isFilled) },
  { title: or('', isText), createdAt: or('', isTime) },
);

export const parseCallbackAnswer: RecordParser<BotCallbackAnswer> = recordParser(
  {},
  { text, show_alert: flag },
);

const parseInlineResult: RecordParser<InlineResult> = recordParser(
  { id: orNull(isFilled), text: orNull(isFilled) },
  { title: or('', isText), description: text, thumbnailUrl: text },
);

export const parseInlineAnswer: RecordParser<InlineQueryAnswer> = recordParser(
  { queryId: orNull(isFilled) },
  { results: listOr([], parseInlineResult), placeholder: text },
);

const parseSecretaryRule: RecordParser<SecretaryRule> = recordParser(
  {},
  { botUserId: orNull(isFilled), spaceId: orNull(isFilled), conversationId: orNull(isFilled) },
);

export const parseSecretaries: RecordParser<SecretariesSettings> = recordParser(
  // Without the list of rules, the next change would delete them all.
  { rules: listOr(null, parseSecretaryRule) },
  { paused: or(false, isFlag), botUserIds: listOr([], orNull(isFilled)) },
);

const isColor = (value: unknown): value is string => isText(value) && /^#[0-9a-f]{6}$/i.test(value);
const parseLaunchColors: RecordParser<MiniAppLaunchColors> = recordParser(
  { header: orNull(isColor), bg: orNull(isColor) },
  { icon: or('', isText) },
);
const parseLaunchScreen: RecordParser<MiniAppLaunchScreen> = recordParser(
  { light: parseLaunchColors, dark: parseLaunchColors },
  { navBarAlways: or(false, isFlag) },
);

const parseOpenedBot: RecordParser<OpenedMiniApp['bot']> = recordParser(
  { messengerUserId: orNull(isFilled) },
  {
    name: or('', isText),
    username: or('', isText),
    privacyPolicyUrl: text,
    offlineCache: or(false, isFlag),
  },
);

export const parseOpenedMiniApp: RecordParser<OpenedMiniApp> = recordParser(
  { sessionId: orNull(isFilled), url: orNull(isFilled), bot: parseOpenedBot },
  { mode: or('', isText), initData: or('', isText), startParam: text, launchScreen: parseLaunchScreen },
);
