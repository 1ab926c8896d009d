import { router } from 'expo-router';
import { getActiveAccountScope } from '@/core/account-scope';
import { perAccountAndMode } from '@/core/account-store';
import { AccountChangedError, isDecoyMode } from '@/core/current-account';
import { hydrateChatOpenSnapshots } from '@/messaging/chat-open-snapshots';
import { runInboxSync } from '@/messaging/inbox-sync';
import { spaceIdOf } from '@/model/spaces';
import type { ConversationDetail } from '@/model/types/chats';
import type { ChatRouteParams } from '@/model/types/timeline';
import { getLocalConversationDetail } from '@/storage/conversations';
import type { LocalConversationRecord } from '@/storage/types';
import { useAuthStore } from '@/store/auth-store';
import { isChatVisible } from '@/store/chat-visibility';
import { onChatsRemoved, useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useWidePaneStore } from '@/store/layout-store';
import { hasFreshPreload, useMessageStore } from '@/store/message-store';
import { resolveFallbackSpaceId, useSpacesStore } from '@/store/spaces-store';
import { toast } from '@/store/toast';
import { waitForPushLocalWrites } from '@/tasks/push-writes';
import { isOver } from '@/tools/is-over';
import {
  alertDirectChatRefusal,
  createDirectChat,
  findArchivedBotChat,
  findListedDirectChat,
} from './direct-chats';
import { prerenderChat } from './prerender-chat';

export interface ChatOpenOptions {
  /** A message to jump to and highlight. */
  messageId?: string;
  /** Opened from a notification: the unread position takes precedence over `messageId`. */
  fromPush?: boolean;
  search?: boolean;
  /** Replaces the current route instead of pushing one. */
  replace?: boolean;
  from?: 'feed';
}

/** Within this time, a double tap or a notification racing a tap opens only one chat. */
const OPEN_GUARD_MS = 800;
/** A touch that has not become a click by then was abandoned, and its preparation is stale. */
export const MAX_PRESS_MS = 1000;
/**
 * Longest time that a busy page takes to show an opened chat. A chat that is not in front by then is no
 * longer expected, for instance because the user changed their mind.
 */
const OPEN_TIMEOUT_MS = 5000;
const PRELOAD_WAIT_MS = 250;
const PUSH_SYNC_WAIT_MS = 1200;
const MAX_PREPARED_DETAILS = 8;

/** A request to open a chat. */
interface OpenRequest {
  /** Empty while the chat is requested from the server. */
  conversationId: string;
  /** Null while the chat is loading, 0 if none was opened. */
  openedAt: number | null;
  /** The chat has been in front since it was opened. */
  wasShown: boolean;
  fromPush: boolean;
}

/** Until a chat has opened, the user can tap another one: the last tap wins. */
let latestRequest: OpenRequest = { conversationId: '', openedAt: 0, wasShown: false, fromPush: false };

function startRequest(fromPush = false): OpenRequest {
  latestRequest = { conversationId: '', openedAt: null, wasShown: false, fromPush };
  return latestRequest;
}

/** Replaces the latest request. A chat that is still loading opens only if its request is the latest. */
function endRequest() {
  latestRequest = { ...latestRequest, openedAt: latestRequest.openedAt ?? 0 };
}

/**
 * Cancels a chat that is still loading because the user has gone elsewhere. The chat of a notification opens
 * all the same: what is open may close on its own when a notification brings the app to the foreground, as
 * hidden chats do after a while.
 */
export function cancelChatOpening() {
  const isFromNotification = latestRequest.fromPush && latestRequest.openedAt === null;
  if (!isFromNotification) endRequest();
}

/** Returns whether a chat was tapped in a list, link or notification but is not in front yet. */
export const isChatOpening = () =>
  !latestRequest.wasShown &&
  (latestRequest.openedAt === null || !isOver(latestRequest.openedAt, OPEN_TIMEOUT_MS));

/** Returns a function that reports whether the user has stayed in the same place since. */
export function createNavigationCheck(): () => boolean {
  const requestAtStart = latestRequest;
  return () => latestRequest === requestAtStart;
}

/** In a wide window, changing what is shown beside or over the chat list counts as navigation. */
const NAVIGATION_FIELDS = ['chatId', 'joinPreview', 'page', 'listFolder'] as const;
useWidePaneStore.subscribe((pane, previous) => {
  if (pane.selectionCount !== previous.selectionCount) endRequest();
  else if (NAVIGATION_FIELDS.some((name) => pane[name] !== previous[name])) cancelChatOpening();
});

useMessageStore.subscribe(({ activeConversationId }) => {
  if (activeConversationId === latestRequest.conversationId) latestRequest.wasShown = true;
});

/**
 * While a chat is loading, only a tap on the same chat is a second tap. For a moment after it has opened, any
 * tap is.
 */
function isSecondTap(conversationId: string, messageId: string | undefined): boolean {
  const { openedAt, wasShown } = latestRequest;
  const isLoading = openedAt === null;
  if (isLoading) return conversationId === latestRequest.conversationId && !messageId;
  // If the user has left the chat, the next tap is intentional.
  const hasLeft =
    wasShown && useMessageStore.getState().activeConversationId !== latestRequest.conversationId;
  return !isOver(openedAt, OPEN_GUARD_MS) && !hasLeft;
}

/** Recently prepared chats, oldest first: the chat screen renders their headers in its first frame. */
const getPreparedDetails = perAccountAndMode(() => new Map<string, ConversationDetail>());

onChatsRemoved((chatIds) => {
  for (const conversationId of chatIds) getPreparedDetails().delete(conversationId);
});

/**
 * Opens a chat. If its screen is already in the stack, it comes back with its draft, and `jumpAt` makes it
 * jump to the same message again.
 */
export function pushChatRoute({ messageId, ...params }: ChatRouteParams) {
  const jumpTarget = messageId && { messageId, jumpAt: String(Date.now()) };
  router.navigate(
    { pathname: '/chats/[chatId]', params: { ...params, ...jumpTarget } },
    { dangerouslySingular: true },
  );
}

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));
const isSignedIn = () => useAuthStore.getState().status === 'authenticated';

/** For steps that only make the chat appear sooner; the chat screen works without them. */
const ignoreFailure = async (step: Promise<unknown>): Promise<void> => {
  await step.catch(() => {});
};

const findListedChat = (conversationId: string) =>
  useConversationListStore
    .getState()
    .conversations.find((conversation) => conversation.conversationId === conversationId);

export async function prepareConversationOpenDetail(
  conversationId: string,
): Promise<ConversationDetail | null> {
  if (!getActiveAccountScope()) return null;
  const preparedDetails = getPreparedDetails();
  preparedDetails.delete(conversationId); // until the new details are there, the chat list is more up to date
  const detail = await getLocalConversationDetail(conversationId);
  if (preparedDetails !== getPreparedDetails()) return null;
  if (detail) preparedDetails.set(conversationId, detail);
  for (const oldest of preparedDetails.keys()) {
    if (preparedDetails.size <= MAX_PREPARED_DETAILS) break;
    preparedDetails.delete(oldest);
  }
  return detail;
}

export const getPreparedConversationOpenDetail = (conversationId: string): ConversationDetail | null =>
  getPreparedDetails().get(conversationId) ?? null;

/** Syncs the messages announced by a notification before its chat opens. */
async function syncPushedMessages(conversationId: string): Promise<void> {
  await waitForPushLocalWrites();
  const refresh = () => useConversationListStore.getState().refreshFromLocal([conversationId]);
  await ignoreFailure(refresh());
  if (!findListedChat(conversationId)?.unreadCount) {
    const sync = runInboxSync('push').then(refresh);
    await Promise.race([ignoreFailure(sync), wait(PUSH_SYNC_WAIT_MS)]);
  }
  await hydrateChatOpenSnapshots();
}

/** Data of a chat being read from the device for its screen. */
interface Preparation {
  conversationId: string;
  startedAt: number;
  detail: Promise<void>;
  /** Null if the messages are loaded, or another position of the history is requested. */
  messages: Promise<void> | null;
}

/** Started when the user touches a chat. */
const getTouchState = perAccountAndMode(() => ({ preparation: null as Preparation | null }));

const isInFront = (conversationId: string) =>
  useMessageStore.getState().activeConversationId === conversationId;

/**
 * Returns whether a chat has finished loading and is empty. A preload would reset it to loading, and if its
 * screen is lower in the stack, nothing would request the messages again.
 */
function isKnownEmpty(conversationId: string): boolean {
  const timeline = useMessageStore.getState().byConversation[conversationId];
  return timeline?.rows.length === 0 && !timeline.isLoadingInitial && !timeline.hasMoreOlder;
}

function startPreparation(
  conversationId: string,
  { messageId, fromPush }: ChatOpenOptions = {},
): Preparation {
  const hasMessages =
    isInFront(conversationId) || hasFreshPreload(conversationId) || isKnownEmpty(conversationId);
  const shouldLoadMessages = fromPush || (!messageId && !hasMessages);
  return {
    conversationId,
    startedAt: Date.now(),
    detail: ignoreFailure(prepareConversationOpenDetail(conversationId)),
    messages: shouldLoadMessages
      ? ignoreFailure(useMessageStore.getState().preloadConversation(conversationId))
      : null,
  };
}

/**
 * Prepares a chat as soon as it is touched, so that its data is read and its screen rendered before the
 * finger is lifted. After a click the data would arrive only with the next frame.
 */
export function prepareChatScreen(conversationId: string): void {
  if (!isSignedIn() || isInFront(conversationId)) return;
  const touch = getTouchState();
  const preparation = startPreparation(conversationId);
  touch.preparation = preparation;
  void Promise.all([preparation.detail, preparation.messages]).then(() => {
    if (touch.preparation === preparation) prerenderChat(conversationId, MAX_PRESS_MS);
  });
}

function takePreparation(conversationId: string, options: ChatOpenOptions): Preparation {
  const touch = getTouchState();
  const { preparation } = touch;
  touch.preparation = null;
  // A preparation left by a touch without a click is stale.
  const isUsable =
    preparation?.conversationId === conversationId && !isOver(preparation.startedAt, MAX_PRESS_MS);
  return isUsable && !options.fromPush ? preparation : startPreparation(conversationId, options);
}

/** Also true if the message of the notification or the first unread one has not arrived yet. */
function hasUnreadMessages(conversationId: string, messageId: string | undefined): boolean {
  const timeline = useMessageStore.getState().byConversation[conversationId];
  const isLoaded = timeline?.rows.some((row) => row.messageId === messageId);
  return !isLoaded || timeline?.unreadAnchorPending || timeline?.unreadAnchorSequence !== null;
}

async function prepareToOpen(conversationId: string, options: ChatOpenOptions): Promise<void> {
  const { messageId, fromPush } = options;
  if (fromPush && isSignedIn()) await syncPushedMessages(conversationId);
  if (!isSignedIn()) return;
  const { messages, detail } = takePreparation(conversationId, options);
  if (fromPush) await messages;
  // A snapshot may have provided the messages by now.
  else if (!messageId && messages && !hasFreshPreload(conversationId)) {
    await Promise.race([messages, wait(PRELOAD_WAIT_MS)]);
  }
  // For a direct chat the list has enough data for the first frame; a group needs its members.
  if (findListedChat(conversationId)?.type !== 'direct') await detail;
}

function navigate(conversationId: string, options: ChatOpenOptions) {
  const { messageId, fromPush, search, replace, from } = options;
  if (!isChatVisible(conversationId)) {
    // A notification of a real chat may be tapped after the decoy PIN was entered, or just before.
    if (!isDecoyMode()) toast('Не удалось открыть чат');
    return;
  }
  const opensAtUnread = fromPush && hasUnreadMessages(conversationId, messageId);
  // Beside the chat list, a chat with topics shows only one of them, which may not contain the message.
  const shouldJump = !opensAtUnread || findListedChat(conversationId)?.topicsMode;
  const params: ChatRouteParams = {
    chatId: conversationId,
    ...(messageId && shouldJump && { messageId }),
    ...(fromPush && { fromPush: '1' }),
    ...(opensAtUnread && { atUnread: '1' }),
    ...(search && { search: '1', jumpAt: String(Date.now()) }),
    ...(from && { from }),
  };
  if (replace) router.replace({ pathname: '/chats/[chatId]', params });
  else pushChatRoute(params);
}

/**
 * Opens a chat with its messages in place, unless another one is tapped in the meantime. `chat` can be a
 * function that requests the chat from the server.
 */
export async function openChatScreen(
  chat: string | (() => Promise<string>),
  options: ChatOpenOptions = {},
): Promise<void> {
  if (typeof chat === 'string' && isSecondTap(chat, options.messageId)) return;
  const request = startRequest(options.fromPush);
  try {
    const conversationId = typeof chat === 'string' ? chat : await chat();
    request.conversationId = conversationId;
    await prepareToOpen(conversationId, options);
    if (request !== latestRequest) return;
    request.openedAt = Date.now();
    request.wasShown = isInFront(conversationId);
    navigate(conversationId, options);
  } catch (error) {
    if (!(error instanceof AccountChangedError)) throw error;
  } finally {
    request.openedAt ??= 0;
  }
}

/** Opens the direct chat with a user, creating it if there is none. */
export async function openOrDraftDirectChat(
  userId: string,
  spaceId?: string | null,
  { inThisSpace = false, from }: { inThisSpace?: boolean; from?: 'feed' } = {},
): Promise<void> {
  const targetSpaceId = spaceId ?? resolveFallbackSpaceId(useSpacesStore.getState().spaces);
  const switchToSpaceOf = (chat: { spaceId?: string | null }) => {
    // Going back leads to the feed, not to a chat list.
    if (from !== 'feed' && spaceIdOf(chat) !== targetSpaceId)
      useSpacesStore.getState().setActiveSpace(spaceIdOf(chat));
  };
  const open = (chat: LocalConversationRecord) => {
    switchToSpaceOf(chat);
    return openChatScreen(chat.conversationId, { from });
  };
  const listedChat = findListedDirectChat(userId, targetSpaceId, inThisSpace);
  if (listedChat) return open(listedChat);
  const request = startRequest();
  try {
    const archivedChat = inThisSpace ? undefined : await findArchivedBotChat(userId);
    if (request !== latestRequest) return;
    if (archivedChat) return await open(archivedChat);
    const newChat = await createDirectChat(userId, targetSpaceId);
    // Fails as if offline: opening the hidden chat and closing it again would reveal that it exists.
    if (newChat.secret && !useHiddenChatsStore.getState().revealed)
      throw new TypeError('Network request failed');
    if (request !== latestRequest) return;
    Object.assign(request, { conversationId: newChat.id, openedAt: Date.now() });
    switchToSpaceOf(newChat); // the server creates it in a space that both users share
    pushChatRoute({ chatId: newChat.id, ...(from && { from }) });
  } catch (error) {
    if (error instanceof AccountChangedError || alertDirectChatRefusal(error)) return;
    throw error;
  } finally {
    request.openedAt ??= 0;
  }
}
