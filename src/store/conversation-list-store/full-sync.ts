import {
  getConversations,
  getConversationsWithSystem,
  getSecretConversations,
  getSystemStream,
} from '@/api/conversations-api';
import { perAccount } from '@/core/account-store';
import { createAccountGuard } from '@/core/current-account';
import { decryptGroupDescription } from '@/crypto/metadata';
import {
  getLocalInboxState,
  listChatsMissingLastMessage,
  writeLastMessageTimes,
} from '@/messaging/inbox-state';
import {
  commitFullSyncBaseline,
  fetchInboxBaselineIfNeeded,
  fetchLatestEntries,
  fetchTails,
  ingestLatestEntries,
  isInboxStuck,
  runInboxSync,
} from '@/messaging/inbox-sync';
import { nonGlobalSpaceId, spaceIdOf } from '@/model/spaces';
import type { ConversationDetail } from '@/model/types/chats';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import {
  changeLocalConversation,
  deleteLocalConversation,
  getLocalConversations,
  listLocalArchivedConversations,
  listLocalConversationIds,
  listLocalConversations,
  listLocalSecretConversations,
  setLocalSecretConversations,
  upsertLocalConversations,
} from '@/storage/conversations';
import { runExclusive } from '@/storage/db-queues';
import { getLocalDb } from '@/storage/local-db';
import { listUnsentReadMarks } from '@/storage/messages';
import { readPendingPrefs } from '@/storage/pending-operations';
import type { LocalConversationRecord } from '@/storage/types';
import { useGroupMemberNamesStore } from '../group-member-names-store';
import { isWithheldSpace } from '../revealed-spaces';
import { useSpacesStore } from '../spaces-store';
import { type LocalChanges, trackLocalChanges } from './local-changes';
import { isRenamed, toLocalRecord } from './records';

/** Written one by one, a long list takes seconds; written all at once, it blocks everything else. */
const CHATS_PER_WRITE = 50;

type Chat = LocalConversationRecord;

const indexById = (chats: Chat[]) => new Map(chats.map((chat) => [chat.conversationId, chat]));
const idsOf = (chats: Chat[]) => chats.map(({ conversationId }) => conversationId);

const accountProgress = perAccount(() => ({
  /** The newest messages of all chats are loaded; from then on, deltas bring them. */
  hasLatestMessages: false,
  /** They were once requested alongside the lists. */
  hasRequestedMessages: false,
}));

/**
 * Synchronises every list on the device with the server. Returns the descriptions of groups and channels.
 * `onListed`: called when the chats are stored, while their newest messages are still loading.
 */
export async function fetchFullList(onListed: () => void): Promise<Readonly<Record<string, string>>> {
  const checkAccount = createAccountGuard();
  await runInboxSync('foreground'); // first: new messages are what the user is looking for
  const baseline = await fetchInboxBaselineIfNeeded(); // null: the device keeps its inbox revision
  const pendingPrefsBefore = await readPendingPrefs(await getLocalDb());
  // When an inbox page never loads, its contents are fetched with the newest messages of all chats.
  const skipsPage = baseline !== null && isInboxStuck();
  const progress = accountProgress();
  if (skipsPage) progress.hasLatestMessages = false;
  const getLocalChanges = await trackLocalChanges({ usesListCounts: skipsPage });
  // A new device does not know the order of its chats yet. Later attempts wait for the lists, which may keep
  // failing.
  const needsMessages = baseline !== null && !progress.hasLatestMessages && !progress.hasRequestedMessages;
  const latestEntries = needsMessages ? fetchLatestEntries() : null;
  progress.hasRequestedMessages ||= needsMessages;
  const [main, archived, hidden] = await Promise.all([
    getConversationsWithSystem(),
    getConversations(/* archived */ true).catch(() => null),
    getSecretConversations().catch(() => null),
  ]);
  const systemStreams = main.systemStreams ?? (await fetchSystemStreams());
  checkAccount();
  const pendingPrefs = new Map([...pendingPrefsBefore, ...(await readPendingPrefs(await getLocalDb()))]);
  const { listed, archive, secret } = applyPendingPrefs(
    {
      listed: withoutWithheldSpaces([...main.conversations, ...systemStreams]),
      archive: archived && withoutWithheldSpaces(archived),
      secret: hidden && withoutWithheldSpaces(hidden),
    },
    pendingPrefs,
  );

  if (archive) await writeArchive(archive, getLocalChanges);
  await writeChats(listed, { archived: false }, indexById(await listLocalConversations()), getLocalChanges);
  if (secret) await writeSecret(secret, getLocalChanges);
  const allChats = [...listed, ...(archive ?? []), ...(secret ?? [])];
  if (archive) await deleteUnlisted(allChats, getLocalChanges);
  const timedEntries = (await Promise.race([latestEntries, null])) ?? []; // only if it has already arrived
  checkAccount();
  await writeLastMessageTimes(timedEntries);
  await commitFullSyncBaseline(baseline, /* isComplete */ false); // the newest messages are still missing
  onListed();
  if (baseline !== null) void runInboxSync('foreground'); // changes since the lists were requested
  if (baseline === null && (await hasLatestMessages())) progress.hasLatestMessages = true;
  // Every full sync requests the messages of empty chats again. For the archive, once is enough, unless the last
  // sync was incomplete.
  const chats = baseline === null && progress.hasLatestMessages ? listed : allChats;
  const idsToFetch = await storeLatestMessages(chats, latestEntries, timedEntries);
  checkAccount();
  const listedIds = new Set(listed.map(({ id }) => id));
  await fetchTails(idsToFetch.filter((id) => listedIds.has(id)));
  checkAccount();
  // Not awaited: a large archive takes a while, and the list is complete without it.
  void fetchTails(idsToFetch.filter((id) => !listedIds.has(id)));
  await commitFullSyncBaseline(baseline, /* isComplete */ archive !== null);
  return decryptDescriptions([...listed, ...(archive ?? [])], checkAccount);
}

/** Leaves out the chats of spaces that must not be shown, although the server may still list them. */
const withoutWithheldSpaces = (chats: ConversationDetail[]) =>
  chats.filter((chat) => !isWithheldSpace(spaceIdOf(chat)));

interface ServerLists {
  listed: ConversationDetail[];
  /** Null if the server did not return it. */
  archive: ConversationDetail[] | null;
  /** Null if the server did not return it. */
  secret: ConversationDetail[] | null;
}

/** Returns the lists as they will be once the server has received the pending changes. */
function applyPendingPrefs(
  lists: ServerLists,
  pendingPrefs: Awaited<ReturnType<typeof readPendingPrefs>>,
): ServerLists {
  if (pendingPrefs.size === 0) return lists;
  const withPrefs = (chats: ConversationDetail[], listFlags: { archived?: boolean; secret?: boolean }) =>
    chats.map((chat) => ({ ...chat, ...listFlags, hidden: false, ...pendingPrefs.get(chat.id) }));
  const chats = [
    ...withPrefs(lists.listed, { archived: false, secret: false }),
    ...withPrefs(lists.archive ?? [], { archived: true, secret: false }),
    ...withPrefs(lists.secret ?? [], { secret: true }),
  ].filter((chat) => !chat.hidden);
  return {
    listed: chats.filter((chat) => !chat.archived && !chat.secret),
    archive: lists.archive && chats.filter((chat) => chat.archived && !chat.secret),
    secret: lists.secret && chats.filter((chat) => chat.secret),
  };
}

/** Each space has a chat for its notices. */
function fetchSystemStreams(): Promise<ConversationDetail[]> {
  const { spaces } = useSpacesStore.getState();
  const spaceIds = spaces.length > 0 ? spaces.map(({ id }) => id) : [LEGACY_SPACE_ID];
  return Promise.all(spaceIds.map((id) => getSystemStream(nonGlobalSpaceId({ spaceId: id }) ?? undefined)));
}

/** Returns what has changed on this device since the lists were requested. */
type GetLocalChanges = () => Promise<LocalChanges>;

/** Writes the fields for which the server is authoritative. */
async function writeChats(
  chats: ConversationDetail[],
  listFlags: { archived?: boolean },
  existingChats: Map<string, Chat>,
  getLocalChanges: GetLocalChanges,
) {
  // First: if the app closes in between, the next sync still finds them.
  await useGroupMemberNamesStore.getState().rename(findRenamedUsers(chats, existingChats));
  // The server does not know yet what was read in these chats: its unread counts are too high.
  const chatsWithUnsentReadMarks = new Set(
    (await listUnsentReadMarks()).map(({ conversationId }) => conversationId),
  );
  for (let start = 0; start < chats.length; start += CHATS_PER_WRITE) {
    const records = await Promise.all(
      chats.slice(start, start + CHATS_PER_WRITE).map(async (detail) => {
        const existing = existingChats.get(detail.id);
        const archived = detail.archived ?? false;
        const record = await toLocalRecord({ detail, existing, archived, ...listFlags });
        return existing && chatsWithUnsentReadMarks.has(detail.id)
          ? { ...record, unreadCount: existing.unreadCount }
          : record;
      }),
    );
    // An inbox page that arrived in between would be overwritten, and no later one repeats it.
    await runExclusive(async () => {
      const { columns: columnsToPreserve, wasRemoved } = await getLocalChanges();
      await upsertLocalConversations(
        records.filter(({ conversationId }) => !wasRemoved(conversationId)),
        columnsToPreserve,
      );
    });
  }
  const { renamed } = await getLocalChanges();
  await useGroupMemberNamesStore.getState().rename(renamed);
}

/** Returns the users whose names have changed: their groups still show the old ones. */
const findRenamedUsers = (chats: ConversationDetail[], existingChats: Map<string, Chat>) =>
  chats.flatMap(({ id, participant }) => {
    const existing = existingChats.get(id);
    return participant && existing && isRenamed(existing, participant) ? [participant] : [];
  });

/** Makes the device's archive match the server's. */
export async function writeArchive(archive: ConversationDetail[], getLocalChanges: GetLocalChanges) {
  const local = indexById(await listLocalArchivedConversations());
  await writeChats(archive, { archived: true }, local, getLocalChanges);
  const archivedIds = new Set(archive.map(({ id }) => id));
  const unarchivedIds = [...local.keys()].filter((id) => !archivedIds.has(id));
  if (unarchivedIds.length === 0 || (await getLocalChanges()).hasMovedChats) return;
  for (const conversationId of unarchivedIds)
    await changeLocalConversation(conversationId, { archived: false });
}

async function writeSecret(secret: ConversationDetail[], getLocalChanges: GetLocalChanges) {
  await writeChats(secret, {}, indexById(await listLocalSecretConversations()), getLocalChanges);
  if ((await getLocalChanges()).hasMovedChats) return;
  await setLocalSecretConversations(secret.map(({ id }) => id));
}

/**
 * Deletes the chats that are no longer in any list, each by its ID: another tab may be storing a new chat.
 */
async function deleteUnlisted(serverChats: ConversationDetail[], getLocalChanges: GetLocalChanges) {
  const otherLists = [...(await listLocalArchivedConversations()), ...(await listLocalSecretConversations())];
  const listedIds = new Set([...serverChats.map(({ id }) => id), ...idsOf(otherLists)]);
  const localIds = await listLocalConversationIds();
  const { wasAdded } = await getLocalChanges();
  for (const id of localIds) {
    if (!listedIds.has(id) && !wasAdded(id)) await deleteLocalConversation(id);
  }
}

/**
 * Returns whether the device has the newest message of every chat. Deltas have brought them, unless the app
 * closed before they were stored.
 */
async function hasLatestMessages(): Promise<boolean> {
  const { revision } = await getLocalInboxState();
  return revision !== null && (await listChatsMissingLastMessage(1)).length === 0;
}

type LatestEntries = Awaited<ReturnType<typeof fetchLatestEntries>>;

/**
 * Stores the newest messages of the chats, and returns the chats that still lack theirs. `timedEntries`: newest
 * messages whose time is already on the device, but not their text.
 */
async function storeLatestMessages(
  chats: ConversationDetail[],
  latestEntries: Promise<LatestEntries> | null,
  timedEntries: NonNullable<LatestEntries>,
): Promise<string[]> {
  const progress = accountProgress();
  let ids = chats.map(({ id }) => id);
  if (!progress.hasLatestMessages) {
    const entries = await (latestEntries ?? fetchLatestEntries());
    progress.hasLatestMessages = entries !== null;
    if (!entries) return ids;
    const ingestedIds = await ingestLatestEntries(entries);
    ids = ids.filter((id) => !ingestedIds.has(id));
  }
  const local = indexById(await getLocalConversations(ids));
  const withoutText = new Set(timedEntries.map(({ conversationId }) => conversationId));
  return ids.filter((id) => {
    const chat = local.get(id);
    return !chat || withoutText.has(id) || (!chat.lastMessageAt && !chat.lastPreviewText);
  });
}

async function decryptDescriptions(details: ConversationDetail[], checkAccount: () => void) {
  const descriptions: Record<string, string> = {};
  await Promise.all(
    details.map(async ({ id, type, descriptionCiphertext }) => {
      if (type !== 'group' || !descriptionCiphertext) return;
      const text = await decryptGroupDescription(id, descriptionCiphertext);
      if (text) descriptions[id] = text;
    }),
  );
  checkAccount();
  for (const [id, text] of Object.entries(descriptions)) {
    changeLocalConversation(id, { descriptionText: text }).catch(() => {}); // the next full sync writes it
  }
  return descriptions;
}
