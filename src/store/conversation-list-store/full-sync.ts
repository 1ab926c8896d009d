import {
  getConversations,
  getConversationsWithSystem,
  getSecretConversations,
  getSystemStream,
} from '@/api/conversations-api';
import { perAccount } from '@/core/account-store';
import { createAccountGuard } from '@/core/current-account';
import { decryptGroupDescription } from '@/crypto/metadata';
import { contextOfDetail } from '@/messaging/chat-context';
import {
  getLocalInboxState,
  listChatsMissingLastMessage,
  writeLastMessageTimes,
} from '@/messaging/inbox-state';
import {
  commitFullSyncBaseline,
  fetchInboxBaselineIfNeeded,
  fetchLatestEntries,
  ingestLatestEntries,
  isInboxStuck,
  runInboxSync,
} from '@/messaging/inbox-sync';
import { nonGlobalSpaceId, spaceIdOf } from '@/model/spaces';
import type { ConversationDetail } from '@/model/types/chats';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import type { ConversationContext } from '@/model/types/timeline';
import {
  changeLocalConversation,
  deleteLocalConversation,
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
import { forEachConcurrent } from '@/tools/for-each-concurrent';
import { useGroupMemberNamesStore } from '../group-member-names-store';
import { isWithheldSpace } from '../revealed-spaces';
import { useSpacesStore } from '../spaces-store';
import { type LocalChanges, trackLocalChanges } from './local-changes';
import { isRenamed, toLocalRecord } from './records';

const PREVIEWS_AT_ONCE = 4;
/** Written one by one, a long list takes seconds; written all at once, it blocks everything else. */
const CHATS_PER_WRITE = 50;

type Chat = LocalConversationRecord;

const byId = (chats: Chat[]) => new Map(chats.map((chat) => [chat.conversationId, chat]));
const idsOf = (chats: Chat[]) => chats.map(({ conversationId }) => conversationId);

type PreviewRefresher = (context: ConversationContext) => Promise<void>;
let refreshPreview: PreviewRefresher | null = null;

/** Registers the message store's function for fetching a chat's newest messages. */
export function setConversationPreviewRefresher(refresher: PreviewRefresher) {
  refreshPreview = refresher;
}

const accountProgress = perAccount(() => ({
  /** The newest messages of all chats are loaded; from then on, deltas bring them. */
  hasLatestMessages: false,
}));

/**
 * Synchronises every list on the device with the server. Returns the descriptions of groups and channels.
 * `onListed`: called when the chats are stored, while their newest messages are still loading.
 */
export async function fetchFullList(onListed: () => void): Promise<Readonly<Record<string, string>>> {
  const guard = createAccountGuard();
  await runInboxSync('foreground'); // first: new messages are what the user is looking for
  const baseline = await fetchInboxBaselineIfNeeded();
  const waitingBefore = await readPendingPrefs(await getLocalDb());
  // When an inbox page never loads, its contents are fetched with the newest messages of all chats.
  const skipsPage = baseline !== null && isInboxStuck();
  if (skipsPage) accountProgress().hasLatestMessages = false;
  const newerHere = await trackLocalChanges(skipsPage);
  // A new device does not know the order of its chats yet.
  const latest = baseline !== null && !accountProgress().hasLatestMessages ? fetchLatestEntries() : null;
  const [main, archived, hidden] = await Promise.all([
    getConversationsWithSystem(),
    getConversations(true),
    getSecretConversations().catch(() => null),
  ]);
  const systemStreams = main.systemStreams ?? (await fetchSystemStreams());
  guard();
  const waiting = new Map([...waitingBefore, ...(await readPendingPrefs(await getLocalDb()))]);
  const { listed, archive, secret } = asWished(
    {
      listed: shown([...main.conversations, ...systemStreams]),
      archive: shown(archived),
      secret: hidden && shown(hidden),
    },
    waiting,
  );

  await writeArchive(archive, newerHere);
  await writeChats(listed, { archived: false }, byId(await listLocalConversations()), newerHere);
  if (secret) await writeSecret(secret, newerHere);
  await deleteOthers([...listed, ...archive, ...(secret ?? [])], newerHere);
  const timed = (await Promise.race([latest, null])) ?? []; // only if it has already arrived
  guard();
  await writeLastMessageTimes(timed);
  await commitFullSyncBaseline(baseline, false);
  onListed();
  if (baseline !== null) void runInboxSync('foreground'); // changes since the lists were requested
  if (baseline === null && (await hasLatestMessages())) accountProgress().hasLatestMessages = true;
  await fetchPreviews(listed, latest, timed);
  guard();
  await commitFullSyncBaseline(baseline, true);
  return openDescriptions([...listed, ...archive], guard);
}

const shown = (chats: ConversationDetail[]) => chats.filter((chat) => !isWithheldSpace(spaceIdOf(chat)));

interface ServerLists {
  listed: ConversationDetail[];
  archive: ConversationDetail[];
  /** Null if the server did not return it. */
  secret: ConversationDetail[] | null;
}

/** Returns the lists as they will be once the server has received the pending changes. */
function asWished(lists: ServerLists, waiting: Awaited<ReturnType<typeof readPendingPrefs>>): ServerLists {
  if (waiting.size === 0) return lists;
  const wished = (chats: ConversationDetail[], place: { archived?: boolean; secret?: boolean }) =>
    chats.map((chat) => ({ ...chat, ...place, hidden: false, ...waiting.get(chat.id) }));
  const chats = [
    ...wished(lists.listed, { archived: false, secret: false }),
    ...wished(lists.archive, { archived: true, secret: false }),
    ...wished(lists.secret ?? [], { secret: true }),
  ].filter((chat) => !chat.hidden);
  return {
    listed: chats.filter((chat) => !chat.archived && !chat.secret),
    archive: chats.filter((chat) => chat.archived && !chat.secret),
    secret: lists.secret && chats.filter((chat) => chat.secret),
  };
}

/** Each space has a chat for its notices. */
function fetchSystemStreams(): Promise<ConversationDetail[]> {
  const { spaces } = useSpacesStore.getState();
  const spaceIds = spaces.length > 0 ? spaces.map(({ id }) => id) : [LEGACY_SPACE_ID];
  return Promise.all(spaceIds.map((id) => getSystemStream(nonGlobalSpaceId({ spaceId: id }) ?? undefined)));
}

type Watch = () => Promise<LocalChanges>;

/** Writes the fields for which the server is authoritative. */
async function writeChats(
  chats: ConversationDetail[],
  place: { archived?: boolean },
  known: Map<string, Chat>,
  newerHere: Watch,
) {
  // The server does not know yet what was read in these chats: its unread counts are too high.
  const untold = new Set((await listUnsentReadMarks()).map(({ conversationId }) => conversationId));
  for (let start = 0; start < chats.length; start += CHATS_PER_WRITE) {
    const records = await Promise.all(
      chats.slice(start, start + CHATS_PER_WRITE).map(async (detail) => {
        const before = known.get(detail.id);
        const archived = detail.archived ?? false;
        const record = await toLocalRecord({ detail, known: before, archived, ...place });
        return before && untold.has(detail.id) ? { ...record, unreadCount: before.unreadCount } : record;
      }),
    );
    // An inbox page that arrived in between would be overwritten, and no later one repeats it.
    await runExclusive(async () => {
      const { columns, hasGone } = await newerHere();
      await upsertLocalConversations(
        records.filter(({ conversationId }) => !hasGone(conversationId)),
        columns,
      );
    });
  }
  const { renamed } = await newerHere();
  await useGroupMemberNamesStore.getState().rename([...renamedIn(chats, known), ...renamed]);
}

/** Returns the users whose names have changed: their groups still show the old ones. */
const renamedIn = (chats: ConversationDetail[], known: Map<string, Chat>) =>
  chats.flatMap(({ id, participant }) => {
    const before = known.get(id);
    return participant && before && isRenamed(before, participant) ? [participant] : [];
  });

/** Makes the device's archive match the server's. */
export async function writeArchive(archive: ConversationDetail[], newerHere: Watch) {
  const local = byId(await listLocalArchivedConversations());
  await writeChats(archive, { archived: true }, local, newerHere);
  const archived = new Set(archive.map(({ id }) => id));
  const others = [...local.keys()].filter((id) => !archived.has(id));
  if (others.length === 0 || (await newerHere()).places) return;
  for (const conversationId of others) await changeLocalConversation(conversationId, { archived: false });
}

async function writeSecret(secret: ConversationDetail[], newerHere: Watch) {
  await writeChats(secret, {}, byId(await listLocalSecretConversations()), newerHere);
  if ((await newerHere()).places) return;
  await setLocalSecretConversations(secret.map(({ id }) => id));
}

/** Deletes the chats that are no longer in any list. Each by ID, as another tab may be storing a new one. */
async function deleteOthers(told: ConversationDetail[], newerHere: Watch) {
  const elsewhere = [...(await listLocalArchivedConversations()), ...(await listLocalSecretConversations())];
  const held = new Set([...told.map(({ id }) => id), ...idsOf(elsewhere)]);
  const here = await listLocalConversationIds();
  const { hasCome } = await newerHere();
  for (const id of here) {
    if (!held.has(id) && !hasCome(id)) await deleteLocalConversation(id);
  }
}

/** A device that follows the inbox got them with its deltas, unless the app was closed in the meantime. */
async function hasLatestMessages(): Promise<boolean> {
  const { revision } = await getLocalInboxState();
  return revision !== null && (await listChatsMissingLastMessage(1)).length === 0;
}

type Latest = Awaited<ReturnType<typeof fetchLatestEntries>>;

/** `timed`: newest messages whose time is already on the device, but not their text. */
async function fetchPreviews(
  listed: ConversationDetail[],
  latest: Promise<Latest> | null,
  timed: NonNullable<Latest>,
) {
  const progress = accountProgress();
  let wanted = listed;
  if (!progress.hasLatestMessages) {
    const entries = await (latest ?? fetchLatestEntries());
    progress.hasLatestMessages = entries !== null;
    if (entries) {
      const ids = await ingestLatestEntries(entries);
      wanted = listed.filter(({ id }) => !ids.has(id));
    }
  }
  if (progress.hasLatestMessages) {
    const local = byId(await listLocalConversations());
    const textless = new Set(timed.map(({ conversationId }) => conversationId));
    wanted = wanted.filter(({ id }) => {
      const chat = local.get(id);
      return !chat || textless.has(id) || (!chat.lastMessageAt && !chat.lastPreviewText);
    });
  }
  await forEachConcurrent(wanted, PREVIEWS_AT_ONCE, async (chat) => refreshPreview?.(contextOfDetail(chat)));
}

async function openDescriptions(details: ConversationDetail[], guard: () => void) {
  const descriptions: Record<string, string> = {};
  await Promise.all(
    details.map(async ({ id, type, descriptionCiphertext }) => {
      if (type !== 'group' || !descriptionCiphertext) return;
      const text = await decryptGroupDescription(id, descriptionCiphertext);
      if (text) descriptions[id] = text;
    }),
  );
  guard();
  for (const [id, text] of Object.entries(descriptions)) {
    changeLocalConversation(id, { descriptionText: text }).catch(() => {}); // the next full sync writes it
  }
  return descriptions;
}
