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

const readCommand: RecordParser<BotCommand> = recordParser(
  { command: orNull(isFilled) },
  { description: or('', isText), scopes: listOr(undefined, orNull(isText)) },
);
const readMenuButton = recordParser<{ type: string }, { text: string }>(
  { type: orNull(isFilled) },
  { text: or('', isText) },
);
const readInline = recordParser<object, { placeholder?: string }>({}, { placeholder: text });

export const parseBotInfo: RecordParser<BotInfo> = recordParser(
  {},
  {
    messengerUserId: text,
    name: text,
    username: text,
    description: text,
    userCount: optional(isInteger),
    privacyPolicyUrl: text,
    commands: listOr(undefined, readCommand),
    menuButton: (button) => readMenuButton(button) ?? undefined,
    mainApp: (app) => app || undefined,
    inline: (inline) => readInline(inline) ?? undefined,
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

const readInlineResult: RecordParser<InlineResult> = recordParser(
  { id: orNull(isFilled), text: orNull(isFilled) },
  { title: or('', isText), description: text, thumbnailUrl: text },
);

export const parseInlineAnswer: RecordParser<InlineQueryAnswer> = recordParser(
  { queryId: orNull(isFilled) },
  { results: listOr([], readInlineResult), placeholder: text },
);

const readRule: RecordParser<SecretaryRule> = recordParser(
  {},
  { botUserId: orNull(isFilled), spaceId: orNull(isFilled), conversationId: orNull(isFilled) },
);

export const parseSecretaries: RecordParser<SecretariesSettings> = recordParser(
  // Without the list of rules, the next change would delete them all.
  { rules: listOr(null, readRule) },
  { paused: or(false, isFlag), botUserIds: listOr([], orNull(isFilled)) },
);

const isColor = (value: unknown): value is string => isText(value) && /^#[0-9a-f]{6}$/i.test(value);
const readLaunchColors: RecordParser<MiniAppLaunchColors> = recordParser(
  { header: orNull(isColor), bg: orNull(isColor) },
  { icon: or('', isText) },
);
const readLaunchScreen: RecordParser<MiniAppLaunchScreen> = recordParser(
  { light: readLaunchColors, dark: readLaunchColors },
  { navBarAlways: or(false, isFlag) },
);

const readOpenedBot: RecordParser<OpenedMiniApp['bot']> = recordParser(
  { messengerUserId: orNull(isFilled) },
  {
    name: or('', isText),
    username: or('', isText),
    privacyPolicyUrl: text,
    offlineCache: or(false, isFlag),
  },
);

export const parseOpenedMiniApp: RecordParser<OpenedMiniApp> = recordParser(
  { sessionId: orNull(isFilled), url: orNull(isFilled), bot: readOpenedBot },
  { mode: or('', isText), initData: or('', isText), startParam: text, launchScreen: readLaunchScreen },
);
