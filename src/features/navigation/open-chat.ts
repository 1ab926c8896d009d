import { router } from 'expo-router';
import { createDirectConversation } from '@/api/conversations-api';
import { getActiveAccountScope } from '@/core/account-scope';
import { perWorld } from '@/core/account-store';
import { forThisAccount, isDecoyMode } from '@/core/this-account';
import { hydrateChatOpenSnapshots } from '@/messaging/chat-open-snapshots';
import { runInboxSync } from '@/messaging/inbox-sync';
import { ownSpaceOf, spaceIdOf } from '@/model/spaces';
import type { ConversationDetail } from '@/model/types/chats';
import type { ChatRouteParams } from '@/model/types/timeline';
import { ApiError } from '@/session/api-client';
import { getArchivedDirectConversation, getLocalConversationDetail } from '@/storage/conversations';
import type { LocalConversationRecord } from '@/storage/types';
import { appAlert } from '@/store/alert-store';
import { useAuthStore } from '@/store/auth-store';
import { onChatsVanished, useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useWidePaneStore } from '@/store/layout-store';
import { hasFreshPreload, useMessageStore } from '@/store/message-store';
import { isShownChat } from '@/store/shown-chats';
import { resolveFallbackSpaceId, useSpacesStore } from '@/store/spaces-store';
import { toast } from '@/store/toast';
import { waitForPushLocalWrites } from '@/tasks/push-writes';
import { isOver } from '@/tools/is-over';
import { drawChatAhead } from './draw-chat-ahead';

export interface ChatOpenOptions {
  /** A message to jump to and highlight. */
  messageId?: string;
  /** The open comes from a notification: the unread position wins over `messageId`. */
  fromPush?: boolean;
  search?: boolean;
  /** Replaces the route in front instead of pushing one. */
  replace?: boolean;
  from?: 'feed';
}

/** A double tap, or a notification racing a tap, opens one chat. */
const OPEN_GUARD_MS = 800;
/** A press without a click has led nowhere after this time, and what was prepared is out of date. */
export const PRESS_MAX_MS = 1000;
/** A busy page takes its time to show what was opened. After this it will not any more, as when somebody thinks better of it. */
const COMING_MAX_MS = 5000;
const PRELOAD_WAIT_MS = 250;
const PUSH_SYNC_WAIT_MS = 1200;
const PREPARED_DETAIL_MAX = 8;

/** Somebody wants to see a chat. */
interface Press {
  /** Empty as long as the server is asked for the chat. */
  conversationId: string;
  /** Null as long as the chat is on its way, 0 when it has led to none. */
  openedAt: number | null;
  /** The chat has been in front since. */
  wasShown: boolean;
  fromPush: boolean;
}

/** As long as no chat is there anybody may press another one: the last press counts. */
let latest: Press = { conversationId: '', openedAt: 0, wasShown: false, fromPush: false };

function beginPress(fromPush = false): Press {
  latest = { conversationId: '', openedAt: null, wasShown: false, fromPush };
  return latest;
}

function endPress() {
  latest = { ...latest, openedAt: latest.openedAt ?? 0 };
}

/**
 * Whoever goes elsewhere stays there: a chat that is still on its way opens no more. But what is open may close by itself
 * when a notification brings the app back, as hidden chats do after a while: its chat opens all the same.
 */
export function forgetPress() {
  const isNotified = latest.fromPush && latest.openedAt === null;
  if (!isNotified) endPress();
}

/** A chat was pressed, in a list, a link or a notification, and is not in front yet. */
export const isChatComing = () =>
  !latest.wasShown && (latest.openedAt === null || !isOver(latest.openedAt, COMING_MAX_MS));

/** For what opens a chat in the end: whether somebody has stayed where he was when it began. */
export function placeWatch(): () => boolean {
  const before = latest;
  return () => latest === before;
}

/** What a wide window shows beside its list of chats, and over it, is a place as a screen is. */
const PLACES = ['chatId', 'joinPreview', 'page', 'listFolder'] as const;
useWidePaneStore.subscribe((pane, before) => {
  if (pane.choices !== before.choices) endPress();
  else if (PLACES.some((name) => pane[name] !== before[name])) forgetPress();
});

useMessageStore.subscribe(({ activeConversationId }) => {
  if (activeConversationId === latest.conversationId) latest.wasShown = true;
});

function isSecondTap(conversationId: string, messageId: string | undefined): boolean {
  const { openedAt, wasShown } = latest;
  if (openedAt === null) return conversationId === latest.conversationId && !messageId;
  // Who has left the chat means another one by the next tap.
  const hasLeft = wasShown && useMessageStore.getState().activeConversationId !== latest.conversationId;
  return !isOver(openedAt, OPEN_GUARD_MS) && !hasLeft;
}

/** The chats prepared last, oldest first: the chat screen shows their headers with its first frame. */
const worldDetails = perWorld(() => new Map<string, ConversationDetail>());

onChatsVanished((chats) => {
  for (const conversationId of chats) worldDetails().delete(conversationId);
});

/** A chat that lies below comes up, with what is half written there, and may have gone to this very message before. */
export function goToChat({ messageId, ...params }: ChatRouteParams) {
  const place = messageId && { messageId, jumpAt: String(Date.now()) };
  router.navigate(
    { pathname: '/chats/[chatId]', params: { ...params, ...place } },
    { dangerouslySingular: true },
  );
}

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));
const isSignedIn = () => useAuthStore.getState().status === 'authenticated';

/** For steps that only make the chat appear sooner; the chat screen does without them. */
const ignoreFailure = async (step: Promise<unknown>): Promise<void> => {
  await step.catch(() => {});
};

const listedChat = (conversationId: string) =>
  useConversationListStore
    .getState()
    .conversations.find((conversation) => conversation.conversationId === conversationId);

/** As the list of chats shows it. */
export const unreadCountOf = (conversationId: string) => listedChat(conversationId)?.unreadCount ?? 0;

export async function prepareConversationOpenDetail(
  conversationId: string,
): Promise<ConversationDetail | null> {
  if (!getActiveAccountScope()) return null;
  const preparedDetails = worldDetails();
  preparedDetails.delete(conversationId); // until the new one is there, the chat list knows better
  const detail = await getLocalConversationDetail(conversationId);
  if (preparedDetails !== worldDetails()) return null;
  if (detail) preparedDetails.set(conversationId, detail);
  for (const oldest of preparedDetails.keys()) {
    if (preparedDetails.size <= PREPARED_DETAIL_MAX) break;
    preparedDetails.delete(oldest);
  }
  return detail;
}

export const getPreparedConversationOpenDetail = (conversationId: string): ConversationDetail | null =>
  worldDetails().get(conversationId) ?? null;

/** Lets what a notification announced reach the device before its chat opens. */
async function catchUpWithPush(conversationId: string): Promise<void> {
  await waitForPushLocalWrites();
  const refresh = () => useConversationListStore.getState().refreshFromLocal([conversationId]);
  await ignoreFailure(refresh());
  if (unreadCountOf(conversationId) === 0) {
    const sync = runInboxSync('push').then(refresh);
    await Promise.race([ignoreFailure(sync), wait(PUSH_SYNC_WAIT_MS)]);
  }
  await hydrateChatOpenSnapshots();
}

/** What the device knows of a chat, on its way to the screen. */
interface Preparation {
  conversationId: string;
  begunAt: number;
  detail: Promise<void>;
  /** Null if the messages are there, or another place of the history is wanted. */
  messages: Promise<void> | null;
}

/** Begun with the press on a chat. */
const worldPress = perWorld(() => ({ preparation: null as Preparation | null }));

const isInFront = (conversationId: string) =>
  useMessageStore.getState().activeConversationId === conversationId;

/** A preload would forget that. If the chat's screen lies below, nobody asks the server again, and it waits for ever. */
function isKnownEmpty(conversationId: string): boolean {
  const timeline = useMessageStore.getState().byConversation[conversationId];
  return timeline?.rows.length === 0 && !timeline.isLoadingInitial && !timeline.hasMoreOlder;
}

function prepare(conversationId: string, { messageId, fromPush }: ChatOpenOptions = {}): Preparation {
  const isAtHand =
    isInFront(conversationId) || hasFreshPreload(conversationId) || isKnownEmpty(conversationId);
  const wantsMessages = fromPush || (!messageId && !isAtHand);
  return {
    conversationId,
    begunAt: Date.now(),
    detail: ignoreFailure(prepareConversationOpenDetail(conversationId)),
    messages: wantsMessages
      ? ignoreFailure(useMessageStore.getState().preloadConversation(conversationId))
      : null,
  };
}

/**
 * A chat is being pressed: until the finger is up, the device has answered and the screen is drawn. After a click the
 * device's answers would come only with the next frame.
 */
export function prepareChatScreen(conversationId: string): void {
  if (!isSignedIn() || isInFront(conversationId)) return;
  const press = worldPress();
  const preparation = prepare(conversationId);
  press.preparation = preparation;
  void Promise.all([preparation.detail, preparation.messages]).then(() => {
    if (press.preparation === preparation) drawChatAhead(conversationId, PRESS_MAX_MS);
  });
}

function takePreparation(conversationId: string, options: ChatOpenOptions): Preparation {
  const press = worldPress();
  const { preparation } = press;
  press.preparation = null;
  // What a press without a click has left is out of date.
  const isMeant =
    preparation?.conversationId === conversationId && !isOver(preparation.begunAt, PRESS_MAX_MS);
  return isMeant && !options.fromPush ? preparation : prepare(conversationId, options);
}

/** Also when the message is not here yet, of which the notification tells, or the first unread one. */
function isUnread(conversationId: string, messageId: string | undefined): boolean {
  const timeline = useMessageStore.getState().byConversation[conversationId];
  const isHere = timeline?.rows.some((row) => row.messageId === messageId);
  return !isHere || timeline?.unreadAnchorPending || timeline?.unreadAnchorSequence !== null;
}

async function makeReady(conversationId: string, options: ChatOpenOptions): Promise<void> {
  const { messageId, fromPush } = options;
  if (fromPush && isSignedIn()) await catchUpWithPush(conversationId);
  if (!isSignedIn()) return;
  const { messages, detail } = takePreparation(conversationId, options);
  if (fromPush) await messages;
  // A snapshot may have shown the messages by now.
  else if (!messageId && messages && !hasFreshPreload(conversationId)) {
    await Promise.race([messages, wait(PRELOAD_WAIT_MS)]);
  }
  // Of a chat with one person the list knows enough for the first frame; a group needs its members.
  if (listedChat(conversationId)?.type !== 'direct') await detail;
}

function navigate(conversationId: string, options: ChatOpenOptions) {
  const { messageId, fromPush, search, replace, from } = options;
  if (!isShownChat(conversationId)) {
    // A notification of a real chat may be tapped after the decoy PIN, or just before it.
    if (!isDecoyMode()) toast('Не удалось открыть чат');
    return;
  }
  const opensAtUnread = fromPush && isUnread(conversationId, messageId);
  // Beside the list one topic is on show, and may hide the message.
  const isWanted = !opensAtUnread || listedChat(conversationId)?.topicsMode;
  const params: ChatRouteParams = {
    chatId: conversationId,
    ...(messageId && isWanted && { messageId }),
    ...(fromPush && { fromPush: '1' }),
    ...(opensAtUnread && { atUnread: '1' }),
    ...(search && { search: '1' }),
    ...(from && { from }),
  };
  if (replace) router.replace({ pathname: '/chats/[chatId]', params });
  else goToChat(params);
}

/**
 * Opens a chat so that its screen appears with its messages in place, unless another one is pressed meanwhile. Whoever has
 * to ask the server for the chat lets this do it.
 */
export async function openChatScreen(
  chat: string | (() => Promise<string>),
  options: ChatOpenOptions = {},
): Promise<void> {
  if (typeof chat === 'string' && isSecondTap(chat, options.messageId)) return;
  const press = beginPress(options.fromPush);
  try {
    const conversationId = typeof chat === 'string' ? chat : await chat();
    press.conversationId = conversationId;
    await makeReady(conversationId, options);
    if (press !== latest) return;
    press.openedAt = Date.now();
    press.wasShown = isInFront(conversationId);
    navigate(conversationId, options);
  } finally {
    press.openedAt ??= 0;
  }
}

function findListedDirect(
  userId: string,
  spaceId: string,
  onlyThisSpace = false,
): LocalConversationRecord | undefined {
  const chats = useConversationListStore
    .getState()
    .conversations.filter((chat) => chat.type === 'direct' && chat.participantId === userId);
  const here = chats.find((chat) => spaceIdOf(chat) === spaceId);
  if (here || onlyThisSpace) return here;
  // A bot is the same in every space; a person's chat belongs to the space it was begun in.
  const time = (chat: LocalConversationRecord) => chat.lastMessageAt ?? '';
  return chats
    .filter((chat) => chat.participantIsBot)
    .reduce<LocalConversationRecord | undefined>(
      (latest, chat) => (!latest || time(chat) > time(latest) ? chat : latest),
      undefined,
    );
}

/** The chat with a bot is the one for all spaces also in the archive, which is in no list that is always there. */
async function findArchivedBot(userId: string) {
  // Without the device's word the server tells which chat there is.
  const archived = await forThisAccount(getArchivedDirectConversation(userId).catch(() => null));
  return archived?.participantIsBot ? archived : undefined;
}

const createDirect = (userId: string, spaceId: string) =>
  createDirectConversation(userId, ownSpaceOf({ spaceId }) ?? undefined);

export async function resolveDirectConversationId(userId: string, spaceId?: string | null): Promise<string> {
  const target = spaceId ?? resolveFallbackSpaceId(useSpacesStore.getState().spaces);
  const existing = findListedDirect(userId, target) ?? (await findArchivedBot(userId));
  return existing?.conversationId ?? (await createDirect(userId, target)).id;
}

/** Why the server lets two people not write to each other, tested in this order. */
const REFUSALS: [code: string, title: string, message: string][] = [
  ['BOT_ACCESS_CLOSED', 'Доступ закрыт', 'Доступ к боту закрыт'],
  [
    'PARENTAL_CONTROL_RESTRICTED',
    'Ограничение родительского контроля',
    'Родителю отправлен запрос. Написать можно будет после его одобрения.',
  ],
  [
    'PARENTAL_SPACE_RESTRICTED',
    'Ограничение родительского контроля',
    'В этом пространстве переписка недоступна.',
  ],
];

/** Tells why there is to be no chat with somebody. False when the failure has another reason. */
export function tellRefusal(error: unknown): boolean {
  const body = error instanceof ApiError && error.status === 403 ? JSON.stringify(error.body) : '';
  const refusal = REFUSALS.find(([code]) => body.includes(code));
  if (refusal) appAlert(refusal[1], refusal[2]);
  return refusal !== undefined;
}

/** Goes to the chat with a person; creates it when there is none. */
export async function openOrDraftDirectChat(
  userId: string,
  spaceId?: string | null,
  { inThisSpace = false, from }: { inThisSpace?: boolean; from?: 'feed' } = {},
): Promise<void> {
  const target = spaceId ?? resolveFallbackSpaceId(useSpacesStore.getState().spaces);
  const showSpaceOf = (chat: { spaceId?: string | null }) => {
    // Going back leads to the feed, not into a list.
    if (from !== 'feed' && spaceIdOf(chat) !== target)
      useSpacesStore.getState().setActiveSpace(spaceIdOf(chat));
  };
  const open = (chat: LocalConversationRecord) => {
    showSpaceOf(chat);
    return openChatScreen(chat.conversationId, { from });
  };
  const listed = findListedDirect(userId, target, inThisSpace);
  if (listed) return open(listed);
  const press = beginPress();
  try {
    const archived = inThisSpace ? undefined : await findArchivedBot(userId);
    if (press !== latest) return;
    if (archived) return await open(archived);
    const created = await createDirect(userId, target);
    // Opened and closed again, it would tell that there is a hidden one.
    if (created.secret && !useHiddenChatsStore.getState().revealed)
      throw new TypeError('Network request failed');
    if (press !== latest) return;
    Object.assign(press, { conversationId: created.id, openedAt: Date.now() });
    showSpaceOf(created); // the server begins it where both people are
    goToChat({ chatId: created.id, ...(from && { from }) });
  } catch (error) {
    if (!tellRefusal(error)) throw error;
  } finally {
    press.openedAt ??= 0;
  }
}
