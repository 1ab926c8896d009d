/** Keeps the feed in line with the chats and spaces that this device shows. */
import { useBlockedUsersStore } from '@/store/blocked-users-store';
import { onChatsRemoved, useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useSpacesStore } from '@/store/spaces-store';
import { createDevLogger } from '@/tools/dev-logger';
import { deleteCachedLists } from './cache';
import { filterItems } from './lists';
import { reloadLists } from './loading';
import { forgetMuted } from './preferences';
import { feedState, updateFeedLists } from './state';
import { isVisibleItem } from './visibility';

const log = createDevLogger('feed');

const logFailure = (promise: Promise<unknown>) => {
  // The next load renews it.
  promise.catch((error) => log('refreshing the feed failed', { error: String(error) }));
};

const omitIds = <Value>(record: Readonly<Record<string, Value>>, ids: ReadonlySet<string>) =>
  Object.fromEntries(Object.entries(record).filter(([id]) => !ids.has(id)));

/** Removes everything that refers to these chats. On the server they stay muted. */
function forgetSources(ids: ReadonlySet<string>) {
  updateFeedLists(filterItems(({ conversationId }) => !ids.has(conversationId)));
  feedState.setState(({ conversations, titles }) => ({
    conversations: omitIds(conversations, ids),
    titles: omitIds(titles, ids),
  }));
  forgetMuted(ids);
  logFailure(deleteCachedLists());
}

function forgetSpaces(removedIds: ReadonlySet<string>) {
  const { conversations, activeSpaceId } = feedState.getState();
  if (activeSpaceId && removedIds.has(activeSpaceId)) feedState.setState({ activeSpaceId: null });
  updateFeedLists(filterItems(({ feedSpaceIds }) => !feedSpaceIds.some((id) => removedIds.has(id))));
  const sources = Object.values(conversations).filter(({ spaceId }) => removedIds.has(spaceId));
  forgetSources(new Set(sources.map(({ id }) => id)));
}

/** Called once, for the life of the process. */
export function subscribeToVisibility() {
  onChatsRemoved(forgetSources);
  useSpacesStore.subscribe(({ spaces }, previous) => {
    // Compares only complete lists: without an account, or with the decoy chats, there are no spaces.
    if (spaces === previous.spaces || spaces.length === 0 || previous.spaces.length === 0) return;
    const ids = new Set(spaces.map(({ id }) => id));
    const removedIds = previous.spaces.map(({ id }) => id).filter((id) => !ids.has(id));
    if (removedIds.length > 0) forgetSpaces(new Set(removedIds));
    // Brings back entries that are also in a remaining space, and loads those of a new one.
    if (removedIds.length > 0 || ids.size > previous.spaces.length) logFailure(reloadLists());
  });
  useBlockedUsersStore.subscribe(({ ids }, previous) => {
    if (ids === previous.ids) return;
    updateFeedLists(filterItems(({ senderId }) => !senderId || !ids.has(senderId)));
    const wasUserUnblocked = [...previous.ids].some((id) => !ids.has(id));
    if (wasUserUnblocked) logFailure(reloadLists());
  });
  useHiddenChatsStore.subscribe(({ revealed }, previous) => {
    if (revealed === previous.revealed) return;
    if (revealed) logFailure(reloadLists());
    else updateFeedLists(filterItems(isVisibleItem));
  });
  useConversationListStore.subscribe(({ secretIds }, previous) => {
    if (secretIds === previous.secretIds) return;
    updateFeedLists(filterItems(isVisibleItem));
    const wasChatUnhidden = [...previous.secretIds].some((id) => !secretIds.has(id));
    if (wasChatUnhidden) logFailure(reloadLists());
  });
}
