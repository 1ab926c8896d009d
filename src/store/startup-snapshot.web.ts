/**
 * The top of the chat list and what is above it, stored outside the database. A browser takes a while to open
 * the database, and the app starts without waiting for it. The database then replaces this snapshot.
 */
import { getActiveAccountScope, onAccountScopeChange } from '@/core/account-scope';
import { perAccountAndMode } from '@/core/account-store';
import { isDecoyMode } from '@/core/current-account';
import { spaceIdOf } from '@/model/spaces';
import { deleteItem, getItem } from '@/platform/secure-store';
import { decoyAwareVaultEntry } from '@/storage/decoy-aware-files';
import type { LocalConversationRecord } from '@/storage/types';
import { createDevLogger } from '@/tools/dev-logger';
import { useContactsStore } from './contacts-store';
import { useConversationListStore } from './conversation-list-store';
import { useGroupMemberNamesStore } from './group-member-names-store';
import { useProfileRemindersStore } from './profile-reminders-store';
import { hasRevealedSpaces } from './revealed-spaces';
import { useSpacesStore } from './spaces-store';

const log = createDevLogger('first-view');

const STORAGE_KEY = 'first_view';
const MAX_CHATS = 20;
const SAVE_DELAY_MS = 300;

/** Photos are large. */
const NO_PHOTO = { photoCiphertext: null, customPhotoUri: null };

/** Returns the names displayed with these chats. Without them, the texts would change a moment later. */
function collectNames(chats: LocalConversationRecord[]) {
  const { namesByConversation } = useGroupMemberNamesStore.getState();
  const authors = chats.flatMap(({ conversationId, lastMessageSenderId: author }) => {
    const name = author && namesByConversation[conversationId]?.[author];
    return name ? [[conversationId, { [author]: name }]] : [];
  });
  const people = new Set(chats.flatMap((chat) => [chat.participantId, chat.lastMessageSenderId]));
  const contacts = Object.values(useContactsStore.getState().contactsById).filter(({ id }) => people.has(id));
  return {
    authors: { namesByConversation: Object.fromEntries(authors) },
    contacts: {
      contactsById: Object.fromEntries(contacts.map((contact) => [contact.id, { ...contact, ...NO_PHOTO }])),
    },
  };
}

const createSnapshot = () => {
  const { conversations, archivedCountBySpace, archivedUnreadBySpace } = useConversationListStore.getState();
  const { spaces, spaceNames, activeSpaceId, isLoaded } = useSpacesStore.getState();
  const visibleChats = conversations.filter((chat) => spaceIdOf(chat) === activeSpaceId).slice(0, MAX_CHATS);
  return {
    account: getActiveAccountScope(),
    list: { conversations: visibleChats, archivedCountBySpace, archivedUnreadBySpace },
    spaces: { spaces, spaceNames, activeSpaceId, isLoaded },
    reminders: { dismissed: useProfileRemindersStore.getState().dismissed },
    names: collectNames(visibleChats),
  };
};
type Snapshot = ReturnType<typeof createSnapshot>;

const storedSnapshot = getItem(STORAGE_KEY)
  .then((text): Snapshot | null => text && JSON.parse(text))
  .catch((error: unknown) => {
    log('reading the first view failed', { error });
    return null; // the database has everything
  });

async function showSnapshot(account: string) {
  const snapshot = await storedSnapshot;
  if (snapshot?.account !== account || account !== getActiveAccountScope() || isDecoyMode()) return;
  if (!useConversationListStore.getState().isLoadingInitial) return;
  useSpacesStore.setState(snapshot.spaces);
  // Snapshots of earlier versions have neither reminders nor names.
  useProfileRemindersStore.setState({ ...snapshot.reminders });
  useGroupMemberNamesStore.setState({ ...snapshot.names?.authors });
  if (!useContactsStore.getState().isLoaded) useContactsStore.setState({ ...snapshot.names?.contacts });
  useConversationListStore.setState(snapshot.list);
}

const getPendingSave = perAccountAndMode(
  () => ({ timer: undefined as ReturnType<typeof setTimeout> | undefined, chatIds: [] as string[] }),
  ({ timer }) => clearTimeout(timer),
);

async function saveSnapshot() {
  const pendingSave = getPendingSave();
  const entry = decoyAwareVaultEntry(STORAGE_KEY);
  clearTimeout(pendingSave.timer);
  pendingSave.timer = undefined;
  const areSpacesRevealed = await hasRevealedSpaces();
  if (pendingSave !== getPendingSave()) return;
  const snapshot = createSnapshot();
  pendingSave.chatIds = snapshot.list.conversations.map(({ conversationId }) => conversationId);
  // Leaves no trace of revealed spaces, nor of removed chats when the device is too full to write the new
  // snapshot.
  if (areSpacesRevealed) await entry.remove();
  else await entry.write(JSON.stringify(snapshot)).catch(() => entry.remove());
}

function saveDebounced() {
  const { conversations, isLoadingInitial } = useConversationListStore.getState();
  if (isLoadingInitial || !useSpacesStore.getState().isLoaded) return;
  const pendingSave = getPendingSave();
  const logError = (error: unknown) => log('storing the first view failed', { error });
  // A hidden or deleted chat must not reappear, not even for a moment.
  const isChatRemoved = pendingSave.chatIds.some(
    (id) => !conversations.some((chat) => chat.conversationId === id),
  );
  if (isChatRemoved) saveSnapshot().catch(logError);
  else pendingSave.timer ??= setTimeout(() => saveSnapshot().catch(logError), SAVE_DELAY_MS);
}

useConversationListStore.subscribe(saveDebounced);
useSpacesStore.subscribe(saveDebounced);
useProfileRemindersStore.subscribe(saveDebounced);
useGroupMemberNamesStore.subscribe(saveDebounced);
useContactsStore.subscribe(saveDebounced);
onAccountScopeChange((account) => {
  if (account) void showSnapshot(account);
  else void deleteItem(STORAGE_KEY);
});
