import { getPublicProfile } from '@/api/users-api';
import { createAccountCheck, rejectIfAccountChanged } from '@/core/current-account';
import { decryptGroupTitle } from '@/crypto/metadata';
import type { FeedSource } from '@/model/types/feed';
import type { UserSummary } from '@/model/types/people';
import { forEachConcurrent } from '@/tools/for-each-concurrent';
import { isDeepEqual } from '@/tools/is-deep-equal';
import { feedState } from './state';
import { isVisibleSource } from './visibility';

type ById<Value> = Readonly<Record<string, Value>>;

/** Returns the same object when there is nothing new. */
function withEntries<Value>(existing: ById<Value>, entries: (readonly [string, Value])[]): ById<Value> {
  const changed = entries.filter(([id, value]) => !isDeepEqual(existing[id], value));
  return changed.length > 0 ? { ...existing, ...Object.fromEntries(changed) } : existing;
}

const isTitleKnown = ({ id, title, titleCiphertext, metadataVersion }: FeedSource) => {
  const { conversations, titles } = feedState.getState();
  const existing = conversations[id];
  return (
    id in titles &&
    existing?.title === title &&
    existing.titleCiphertext === titleCiphertext &&
    existing.metadataVersion === metadataVersion
  );
};

/** Returns an entry for `titles`, or none if there is no name or it cannot be decrypted yet. */
async function decryptTitle({ id, title, titleCiphertext }: FeedSource) {
  const decryptedTitle = titleCiphertext
    ? await decryptGroupTitle(id, titleCiphertext).catch(() => null)
    : title;
  return decryptedTitle ? [[id, decryptedTitle] as const] : [];
}

/** Stores the sources of entries, and the users they refer to. */
export async function storeSources(
  sources: readonly FeedSource[],
  users: readonly UserSummary[],
): Promise<void> {
  const visible = sources.filter(isVisibleSource);
  const withNewTitle = visible.filter((source) => source.type === 'GROUP' && !isTitleKnown(source));
  const titles = (await rejectIfAccountChanged(Promise.all(withNewTitle.map(decryptTitle)))).flat();
  feedState.setState((state) => ({
    conversations: withEntries(
      state.conversations,
      visible.map((source) => [source.id, source]),
    ),
    users: withEntries(
      state.users,
      users.map((user) => [user.id, user]),
    ),
    titles: withEntries(state.titles, titles),
  }));
}

const MAX_CONCURRENT_PROFILES = 6;

/** Loads the users that the feed does not know yet, until `signal` is aborted. */
export async function loadPeople(userIds: readonly string[], signal?: AbortSignal): Promise<void> {
  const isSameAccount = createAccountCheck();
  const { users } = feedState.getState();
  const unknown = new Set(userIds.filter((id) => !(id in users)));
  await forEachConcurrent([...unknown], MAX_CONCURRENT_PROFILES, async (id) => {
    if (signal?.aborted || !isSameAccount()) return;
    const person = await getPublicProfile(id).catch(() => null); // the user stays without a name
    if (person && isSameAccount()) await storeSources([], [person]);
  });
}

/** Decrypts the name of a group again when its key has changed, or has finally arrived. */
export async function decryptSourceTitle(conversationId: string): Promise<void> {
  const source = feedState.getState().conversations[conversationId];
  if (source?.type !== 'GROUP') return;
  const title = await rejectIfAccountChanged(decryptTitle(source));
  feedState.setState((state) => ({ titles: withEntries(state.titles, title) }));
}
