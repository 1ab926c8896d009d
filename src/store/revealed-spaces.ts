/**
 * Spaces revealed by the code word stay visible until the app closes. The server hides them again on request;
 * until then, and while offline, the device remembers which ones they were.
 */
import { perAccount } from '@/core/account-store';
import { isDecoyMode } from '@/core/current-account';
import { deleteDownloads } from '@/messaging/attachments/delete-downloads';
import { isFirstBrowserTab } from '@/platform/cross-tab-lock';
import { dismissNotificationsForConversation } from '@/session/notifications';
import { deleteFeedCache, loadFeedCache, saveFeedCache } from '@/storage/feed-cache';
import { deleteRemovedChats, findChatsOutsideSpaces, type RemovedChats } from '@/storage/removed-spaces';
import { deleteLocalSpacesNotIn, listLocalSpaces } from '@/storage/spaces';
import { createDevLogger } from '@/tools/dev-logger';

const log = createDevLogger('revealed-spaces');

const KEY = 'revealedSpaces';

const getAppRun = perAccount(() => ({ removal: null as Promise<void> | null, withheld: new Set<string>() }));

export async function rememberRevealedSpaces(spaceIds: string[]): Promise<void> {
  await saveFeedCache(KEY, JSON.stringify(spaceIds));
  getAppRun().withheld.clear();
}

export const hasRevealedSpaces = async (): Promise<boolean> => Boolean(await loadFeedCache(KEY));

/** Called once the server hides them itself. */
export async function forgetRevealedSpaces(): Promise<void> {
  await removeRevealedSpaces(); // if the app closes before, the next start repeats it
  getAppRun().withheld.clear();
  await deleteFeedCache(KEY);
}

/** Returns whether a space must not be shown, although the server may still list it. */
export const isWithheldSpace = (spaceId: string): boolean => getAppRun().withheld.has(spaceId);

/** Returns whether any spaces are withheld. If so, an unknown chat may belong to one of them. */
export const hasWithheldSpaces = (): boolean => getAppRun().withheld.size > 0;

/** Deletes the downloads and notifications of chats that were removed from the database. */
export async function deleteChatLeftovers({ conversationIds, attachmentIds }: RemovedChats): Promise<void> {
  await deleteDownloads(attachmentIds);
  await Promise.all(conversationIds.map(dismissNotificationsForConversation));
}

/**
 * Removes the spaces that were revealed before the app was closed. In browsers, they stay if another tab was
 * already open. Call this before the first list is rendered.
 */
export function removeRevealedSpaces(): Promise<void> {
  // Decoy chats have none. This is called again before the real list is rendered.
  if (isDecoyMode()) return Promise.resolve();
  const state = getAppRun();
  state.removal ??= removeFromDevice(state.withheld).catch((error) => {
    state.removal = null;
    throw error;
  });
  return state.removal;
}

async function removeFromDevice(withheld: Set<string>): Promise<void> {
  const stored = await loadFeedCache(KEY);
  if (!stored || !(await isFirstBrowserTab())) return;
  for (const id of JSON.parse(stored) as string[]) withheld.add(id);
  const remainingIds = (await listLocalSpaces()).map(({ id }) => id).filter((id) => !withheld.has(id));
  if (remainingIds.length === 0) return; // without a list of spaces, every chat would seem to be outside
  const chats = await findChatsOutsideSpaces(remainingIds);
  await deleteRemovedChats(chats.conversationIds, remainingIds);
  await deleteLocalSpacesNotIn(remainingIds);
  // If this fails, the storage limit removes the files later.
  deleteChatLeftovers(chats).catch((error) => log('removing files of revealed spaces failed', { error }));
}
