import type {
  BotCallbackAnswer,
  BotCommand,
  BotInfo,
  BotThread,
  InlineQueryAnswer,
  InlineResult,
  MiniAppLaunchLook,
  MiniAppLaunchScreen,
  OpenedMiniApp,
  SecretariesSettings,
  SecretaryRule,
} from '../types/bots';
import {
  ifTold,
  isFilled,
  isFlag,
  isInteger,
  isText,
  isTime,
  listOr,
  or,
  orNull,
  type ReadRecord,
  recordReader,
} from './reader';

const text = ifTold(isFilled);
const flag = ifTold(isFlag);

const readCommand: ReadRecord<BotCommand> = recordReader(
  { command: orNull(isFilled) },
  { description: or('', isText), scopes: listOr(undefined, orNull(isText)) },
);
const readMenuButton = recordReader<{ type: string }, { text: string }>(
  { type: orNull(isFilled) },
  { text: or('', isText) },
);
const readInline = recordReader<object, { placeholder?: string }>({}, { placeholder: text });

export const readBotInfo: ReadRecord<BotInfo> = recordReader(
  {},
  {
    messengerUserId: text,
    name: text,
    username: text,
    description: text,
    userCount: ifTold(isInteger),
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

export const readBotThread: ReadRecord<BotThread> = recordReader(
  { id: orNull(isFilled) },
  { title: or('', isText), createdAt: or('', isTime) },
);

export const readCallbackAnswer: ReadRecord<BotCallbackAnswer> = recordReader({}, { text, show_alert: flag });

const readInlineResult: ReadRecord<InlineResult> = recordReader(
  { id: orNull(isFilled), text: orNull(isFilled) },
  { title: or('', isText), description: text, thumbnailUrl: text },
);

export const readInlineAnswer: ReadRecord<InlineQueryAnswer> = recordReader(
  { queryId: orNull(isFilled) },
  { results: listOr([], readInlineResult), placeholder: text },
);

const readRule: ReadRecord<SecretaryRule> = recordReader(
  {},
  { botUserId: orNull(isFilled), spaceId: orNull(isFilled), conversationId: orNull(isFilled) },
);

export const readSecretaries: ReadRecord<SecretariesSettings> = recordReader(
  // Without the list of rules, the next change would delete them all.
  { rules: listOr(null, readRule) },
  { paused: or(false, isFlag), botUserIds: listOr([], orNull(isFilled)) },
);

const isColor = (value: unknown): value is string => isText(value) && /^#[0-9a-f]{6}$/i.test(value);
const readLook: ReadRecord<MiniAppLaunchLook> = recordReader(
  { header: orNull(isColor), bg: orNull(isColor) },
  { icon: or('', isText) },
);
const readLaunchScreen: ReadRecord<MiniAppLaunchScreen> = recordReader(
  { light: readLook, dark: readLook },
  { navBarAlways: or(false, isFlag) },
);

const readOpenedBot: ReadRecord<OpenedMiniApp['bot']> = recordReader(
  { messengerUserId: orNull(isFilled) },
  {
    name: or('', isText),
    username: or('', isText),
    privacyPolicyUrl: text,
    offlineCache: or(false, isFlag),
  },
);

export const readOpenedMiniApp: ReadRecord<OpenedMiniApp> = recordReader(
  { sessionId: orNull(isFilled), url: orNull(isFilled), bot: readOpenedBot },
  { mode: or('', isText), initData: or('', isText), startParam: text, launchScreen: readLaunchScreen },
);
