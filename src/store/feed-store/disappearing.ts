import { useBlockedUsersStore } from '@/store/blocked-users-store';
import { onChatsVanished, useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useSpacesStore } from '@/store/spaces-store';
import { createDevLogger } from '@/tools/dev-logger';
import { forgetCachedLists } from './cache';
import { keepItems } from './lists';
import { renewLists } from './loading';
import { forgetMuted } from './preferences';
import { changeLists, feedState } from './state';
import { mayBeSeen } from './visibility';

/** The feed follows what this device shows of chats and spaces. */

const log = createDevLogger('feed');

const ignoreFailure = (work: Promise<unknown>) => {
  work.catch((error) => log('feed not renewed', { error: String(error) })); // the next load does
};

const without = <Value>(record: Readonly<Record<string, Value>>, ids: ReadonlySet<string>) =>
  Object.fromEntries(Object.entries(record).filter(([id]) => !ids.has(id)));

/** Nothing names them any more. On the server they stay muted. */
function forgetSources(ids: ReadonlySet<string>) {
  changeLists(keepItems(({ conversationId }) => !ids.has(conversationId)));
  feedState.setState(({ conversations, titles }) => ({
    conversations: without(conversations, ids),
    titles: without(titles, ids),
  }));
  forgetMuted(ids);
  ignoreFailure(forgetCachedLists());
}

function forgetSpaces(gone: ReadonlySet<string>) {
  const { conversations, activeSpaceId } = feedState.getState();
  if (activeSpaceId && gone.has(activeSpaceId)) feedState.setState({ activeSpaceId: null });
  changeLists(keepItems(({ feedSpaceIds }) => !feedSpaceIds.some((id) => gone.has(id))));
  const sources = Object.values(conversations).filter(({ spaceId }) => gone.has(spaceId));
  forgetSources(new Set(sources.map(({ id }) => id)));
}

/** Called once, for the life of the process. */
export function followVisibility() {
  onChatsVanished(forgetSources);
  useSpacesStore.subscribe(({ spaces }, before) => {
    // Both lists are whole: without an account, or with made-up chats, there are no spaces.
    if (spaces === before.spaces || spaces.length === 0 || before.spaces.length === 0) return;
    const ids = new Set(spaces.map(({ id }) => id));
    const gone = before.spaces.map(({ id }) => id).filter((id) => !ids.has(id));
    if (gone.length > 0) forgetSpaces(new Set(gone));
    // What stands in other spaces, too, comes back.
    if (gone.length > 0 || ids.size > before.spaces.length) ignoreFailure(renewLists());
  });
  useBlockedUsersStore.subscribe(({ ids }, before) => {
    if (ids === before.ids) return;
    changeLists(keepItems(({ senderId }) => !senderId || !ids.has(senderId)));
    if ([...before.ids].some((id) => !ids.has(id))) ignoreFailure(renewLists());
  });
  useHiddenChatsStore.subscribe(({ revealed }, before) => {
    if (revealed === before.revealed) return;
    if (revealed) ignoreFailure(renewLists());
    else changeLists(keepItems(mayBeSeen));
  });
  useConversationListStore.subscribe(({ secretIds }, before) => {
    if (secretIds === before.secretIds) return;
    changeLists(keepItems(mayBeSeen));
    if ([...before.secretIds].some((id) => !secretIds.has(id))) ignoreFailure(renewLists());
  });
}
