import { getActiveAccountScope, onAccountScopeChange } from '@/core/account-scope';
import { perWorld } from '@/core/account-store';
import { isDecoyMode } from '@/core/this-account';
import { spaceIdOf } from '@/model/spaces';
import { deleteItem, getItem } from '@/platform/secure-store';
import { smallEntry } from '@/storage/small-files';
import { createDevLogger } from '@/tools/dev-logger';
import { useConversationListStore } from './conversation-list-store';
import { useProfileRemindersStore } from './profile-reminders-store';
import { hasRevealedSpaces } from './revealed-spaces';
import { useSpacesStore } from './spaces-store';

/**
 * The top of the list of chats with what stands above it, kept beside the database: that takes a browser a good while to
 * open, and a start need not wait for it. What the database says takes its place right after.
 */

const log = createDevLogger('first-view');

const NAME = 'first_view';
const CHATS = 20;
const KEEP_AFTER_MS = 300;

const read = () => {
  const { conversations, archivedCountBySpace, archivedUnreadBySpace } = useConversationListStore.getState();
  const { spaces, spaceNames, activeSpaceId, isLoaded } = useSpacesStore.getState();
  const shown = conversations.filter((chat) => spaceIdOf(chat) === activeSpaceId);
  return {
    account: getActiveAccountScope(),
    list: { conversations: shown.slice(0, CHATS), archivedCountBySpace, archivedUnreadBySpace },
    spaces: { spaces, spaceNames, activeSpaceId, isLoaded },
    reminders: { dismissed: useProfileRemindersStore.getState().dismissed },
  };
};
type FirstView = ReturnType<typeof read>;

const stored = getItem(NAME)
  .then((text): FirstView | null => text && JSON.parse(text))
  .catch((error: unknown) => {
    log('not read', { error });
    return null; // the database has everything
  });

async function show(account: string) {
  const view = await stored;
  if (view?.account !== account || account !== getActiveAccountScope() || isDecoyMode()) return;
  if (!useConversationListStore.getState().isLoadingInitial) return;
  useSpacesStore.setState(view.spaces);
  useProfileRemindersStore.setState({ ...view.reminders }); // earlier versions have kept none
  useConversationListStore.setState(view.list);
}

const worldKeeping = perWorld(
  () => ({ timer: undefined as ReturnType<typeof setTimeout> | undefined, chatIds: [] as string[] }),
  ({ timer }) => clearTimeout(timer),
);

async function keep() {
  const keeping = worldKeeping();
  const entry = smallEntry(NAME);
  clearTimeout(keeping.timer);
  keeping.timer = undefined;
  const hasSecrets = await hasRevealedSpaces();
  if (keeping !== worldKeeping()) return;
  const view = read();
  keeping.chatIds = view.list.conversations.map(({ conversationId }) => conversationId);
  // Revealed spaces may leave no trace, and chats none that went while the device is full.
  if (hasSecrets) await entry.remove();
  else await entry.write(JSON.stringify(view)).catch(() => entry.remove());
}

function follow() {
  const { conversations, isLoadingInitial } = useConversationListStore.getState();
  if (isLoadingInitial || !useSpacesStore.getState().isLoaded) return;
  const keeping = worldKeeping();
  const failed = (error: unknown) => log('not kept', { error });
  // A chat that was hidden or deleted must not be seen again, not even for a moment.
  const isGone = keeping.chatIds.some((id) => !conversations.some((chat) => chat.conversationId === id));
  if (isGone) keep().catch(failed);
  else keeping.timer ??= setTimeout(() => keep().catch(failed), KEEP_AFTER_MS);
}

useConversationListStore.subscribe(follow);
useSpacesStore.subscribe(follow);
useProfileRemindersStore.subscribe(follow);
onAccountScopeChange((account) => {
  if (account) void show(account);
  else void deleteItem(NAME);
});
