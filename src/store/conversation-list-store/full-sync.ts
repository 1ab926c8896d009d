import { decryptGroupDescription } from '@/crypto/metadata';
import {
  getConversations,
  getConversationsWithSystem,
  getSecretConversations,
  getSystemStream,
} from '@/messaging/conversations-api';
import {
  commitFullSyncBaseline,
  fetchInboxBaselineIfNeeded,
  fetchLatestMessagesForAll,
} from '@/messaging/inbox-sync';
import { type ConversationContext, type ConversationDetail, LEGACY_SPACE_ID } from '@/messaging/types';
import { createDevLogger } from '@/session/dev-logger';
import {
  deleteLocalConversationsNotIn,
  listLocalArchivedConversations,
  listLocalConversations,
  listLocalSecretConversations,
  setLocalConversationArchived,
  setLocalConversationDescription,
  setLocalSecretConversations,
  upsertLocalConversation,
  upsertLocalConversations,
} from '@/storage/conversations';
import { getLocalDb } from '@/storage/local-db';
import { readWaitingPrefs } from '@/storage/pending-operations';
import type { LocalConversationRecord } from '@/storage/types';
import { accountGuard } from '@/store/this-account';
import { useSpacesStore } from '../spaces-store';
import { countMutations } from './mutations';
import { toLocalRecord } from './records';

const log = createDevLogger('conversation-list');

const PREVIEW_WORKERS = 4;
/** Written one by one, a long list takes seconds; written at once, it would write over what was read meanwhile. */
const CHATS_PER_WRITE = 50;

type Chat = LocalConversationRecord;

const byId = (chats: Chat[]) => new Map(chats.map((chat) => [chat.conversationId, chat]));
const idsOf = (chats: Chat[]) => chats.map(({ conversationId }) => conversationId);

type PreviewRefresher = (context: ConversationContext) => Promise<void>;
let refreshPreview: PreviewRefresher | null = null;

/** The message store knows how to fetch a chat's newest messages. */
export function setConversationPreviewRefresher(refresher: PreviewRefresher) {
  refreshPreview = refresher;
}

/** The server has once sent the newest messages of all chats; from then on deltas bring them. */
let hasLatestMessages = false;

/**
 * Brings every list of the device in line with the server's. Answers the descriptions of groups and channels.
 * `onListed`: the chats are here, their newest messages still come.
 */
export async function fetchFullList(onListed: () => void): Promise<Readonly<Record<string, string>>> {
  const guard = accountGuard();
  const before = countMutations();
  const baseline = await fetchInboxBaselineIfNeeded();
  const waitingBefore = await readWaitingPrefs(await getLocalDb());
  const [main, archived, hidden] = await Promise.all([
    getConversationsWithSystem(),
    getConversations(true),
    getSecretConversations().catch(() => null),
  ]);
  const systemStreams = main.systemStreams ?? (await fetchSystemStreams());
  guard();
  const waiting = new Map([...waitingBefore, ...(await readWaitingPrefs(await getLocalDb()))]);
  const { listed, archive, secret } = asWished(
    { listed: [...main.conversations, ...systemStreams], archive: archived, secret: hidden },
    waiting,
  );

  const hasArchivedMeanwhile = countMutations().archived !== before.archived;
  if (hasArchivedMeanwhile) log('stale archived snapshot skipped');
  else await writeArchive(archive, guard);
  await writeListed(listed, before.unread, guard);
  onListed();
  await fetchPreviews(listed);
  guard();
  if (secret) await writeSecret(secret, guard);

  const archivedIds = idsOf(await listLocalArchivedConversations());
  const secretIds = idsOf(await listLocalSecretConversations());
  guard();
  await deleteLocalConversationsNotIn([...listed.map(({ id }) => id), ...archivedIds, ...secretIds]);
  guard();
  await commitFullSyncBaseline(baseline);
  return openDescriptions([...listed, ...archive], guard);
}

interface ServerLists {
  listed: ConversationDetail[];
  archive: ConversationDetail[];
  /** Null: the server did not tell. */
  secret: ConversationDetail[] | null;
}

/** The lists as they will be when the server has heard of the changes that wait for it. */
function asWished(lists: ServerLists, waiting: Awaited<ReturnType<typeof readWaitingPrefs>>): ServerLists {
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

/** Each space has a chat with its notices. */
function fetchSystemStreams(): Promise<ConversationDetail[]> {
  const { spaces } = useSpacesStore.getState();
  const spaceIds = spaces.length > 0 ? spaces.map(({ id }) => id) : [LEGACY_SPACE_ID];
  return Promise.all(spaceIds.map((id) => getSystemStream(id === LEGACY_SPACE_ID ? undefined : id)));
}

async function writeListed(listed: ConversationDetail[], unreadBefore: number, guard: () => void) {
  const known = byId(await listLocalConversations());
  const archived = byId(await listLocalArchivedConversations());
  for (let start = 0; start < listed.length; start += CHATS_PER_WRITE) {
    const records = await Promise.all(
      listed.slice(start, start + CHATS_PER_WRITE).map((detail) =>
        toLocalRecord({
          detail,
          known: known.get(detail.id) ?? archived.get(detail.id),
          archived: archived.has(detail.id),
          // What was archived or read since the question was asked stays so.
          keepsUnreadCount: countMutations().unread !== unreadBefore,
        }),
      ),
    );
    guard();
    await upsertLocalConversations(records);
  }
}

/** Makes the device's archive the server's. */
export async function writeArchive(archive: ConversationDetail[], guard: () => void): Promise<void> {
  const local = byId(await listLocalArchivedConversations());
  for (const detail of archive) {
    const record = await toLocalRecord({ detail, known: local.get(detail.id), archived: true });
    guard();
    await upsertLocalConversation(record);
    local.delete(detail.id);
  }
  for (const conversationId of local.keys()) {
    guard();
    await setLocalConversationArchived(conversationId, false);
  }
}

async function writeSecret(secret: ConversationDetail[], guard: () => void) {
  const local = byId(await listLocalSecretConversations());
  for (const detail of secret) {
    const archived = detail.archived ?? false;
    const record = await toLocalRecord({ detail, known: local.get(detail.id), archived });
    guard();
    await upsertLocalConversation(record);
  }
  await setLocalSecretConversations(secret.map(({ id }) => id));
}

async function fetchPreviews(listed: ConversationDetail[]) {
  let wanted = listed;
  if (!hasLatestMessages) {
    const { supported, ids } = await fetchLatestMessagesForAll();
    hasLatestMessages = supported;
    if (supported) wanted = listed.filter(({ id }) => !ids.has(id));
  }
  if (hasLatestMessages) {
    const local = byId(await listLocalConversations());
    wanted = wanted.filter(({ id }) => {
      const chat = local.get(id);
      return !chat || (!chat.lastMessageAt && !chat.lastPreviewText);
    });
  }
  const waiting = [...wanted];
  const work = async () => {
    for (let chat = waiting.shift(); chat; chat = waiting.shift()) await refreshPreview?.(contextOf(chat));
  };
  await Promise.all(Array.from({ length: PREVIEW_WORKERS }, work));
}

const contextOf = ({
  id,
  type,
  groupStateVersion,
  participant,
}: ConversationDetail): ConversationContext => ({
  conversationId: id,
  conversationType: type,
  groupStateVersion: groupStateVersion ?? null,
  peerUserId: participant?.id ?? null,
});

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
    setLocalConversationDescription(id, text).catch(() => {}); // the next full sync writes it
  }
  return descriptions;
}
