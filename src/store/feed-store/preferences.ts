import { getFeedPreferences, getMutedFeedSources, updateFeedPreferences } from '@/api/feed-api';
import { perAccountAndMode } from '@/core/account-store';
import { rejectIfAccountChanged } from '@/core/current-account';
import type { FeedPreferences, FeedSourceKind } from '@/model/types/feed';
import { deleteItem } from '@/platform/secure-store';
import { decoyAwareVaultEntry } from '@/storage/decoy-aware-files';
import { loadFeedCache, saveFeedCache } from '@/storage/feed-cache';
import { onSessionEnding } from '@/store/auth-store';
import { createDevLogger } from '@/tools/dev-logger';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { reloadLists } from './loading';
import { storeSources } from './sources';
import { feedState } from './state';

/** What the user has hidden from the feed, stored here and on the server for their other devices. */

const log = createDevLogger('feed-preferences');

type Field = keyof FeedPreferences;

/** The names of the lists on the device, and in the store. */
const STORED = { hiddenKinds: 'feedHiddenKinds', mutedConversationIds: 'feedMutedIds' } as const;
const SHOWN = { hiddenKinds: 'hiddenKinds', mutedConversationIds: 'mutedIds' } as const;
const FIELDS = Object.keys(STORED) as Field[];

/**
 * Changes that the server has not received yet. Only these are applied to its lists, which may have changed
 * on other devices in the meantime.
 */
type UnsentPreferences = Partial<Record<Field, Readonly<Record<string, boolean>>>>;

/** In the account's text cache. Missing before the first sync. */
const UNSENT_PREFERENCES_KEY = 'feedPreferencesUntold';

const worldWrites = perAccountAndMode(() => ({
  inTurn: createKeyedQueue(),
  /** Incremented by each choice of the user. */
  choices: 0,
  underWay: 0,
}));

const choiceOf = (field: Field): string[] => feedState.getState()[SHOWN[field]];

function show(field: Field, value: string[]) {
  feedState.setState({ [SHOWN[field]]: value });
  decoyAwareVaultEntry(STORED[field])
    .write(JSON.stringify(value))
    .catch((error) => log('storing a preference failed', { error: String(error) })); // the server has it
}

const allHidden = (values: string[]) => Object.fromEntries(values.map((value) => [value, true]));

async function readUnsentPreferences(): Promise<UnsentPreferences | null> {
  const json = await loadFeedCache(UNSENT_PREFERENCES_KEY);
  const untold: UnsentPreferences | Field[] | null = json === null ? null : JSON.parse(json);
  if (!Array.isArray(untold)) return untold;
  // An older version stored only the names of the lists.
  return Object.fromEntries(untold.map((field) => [field, allHidden(choiceOf(field))]));
}

const saveUnsentPreferences = (untold: UnsentPreferences) =>
  saveFeedCache(UNSENT_PREFERENCES_KEY, JSON.stringify(untold));

const turnedFrom = (before: string[], now: string[]): Record<string, boolean> => ({
  ...Object.fromEntries(before.filter((value) => !now.includes(value)).map((value) => [value, false])),
  ...allHidden(now.filter((value) => !before.includes(value))),
});

function withTurned(list: string[], turned: Readonly<Record<string, boolean>>): string[] {
  const others = list.filter((value) => !Object.hasOwn(turned, value));
  return [...others, ...Object.keys(turned).filter((value) => turned[value])];
}

/** Sends the user's changes. Never rejects: the next sync sends what the server did not receive. */
async function tell(field: Field, turnedNow: Record<string, boolean> = {}): Promise<void> {
  const writes = worldWrites();
  writes.underWay += 1;
  try {
    await writes.inTurn('preferences', async () => {
      const choice = choiceOf(field);
      const untold = await readUnsentPreferences();
      const turned = { ...(untold ? untold[field] : allHidden(choice)), ...turnedNow };
      if (untold) await saveUnsentPreferences({ ...untold, [field]: turned });
      const server = await getFeedPreferences();
      const value = withTurned(server[field], turned);
      await updateFeedPreferences({ [field]: value });
      const { [field]: _told, ...others } = untold ?? {};
      if (untold) await saveUnsentPreferences(others);
      if (choiceOf(field) === choice && !hasSame(choice, value)) show(field, value);
    });
  } catch (error) {
    log('sending a preference failed', { field, error: String(error) });
  } finally {
    writes.underWay -= 1;
  }
}

function choose(field: Field, value: string[]): Promise<void> {
  worldWrites().choices += 1;
  const turned = turnedFrom(choiceOf(field), value);
  show(field, value);
  return tell(field, turned);
}

export function toggleKind(kind: FeedSourceKind) {
  const { hiddenKinds } = feedState.getState();
  const others = hiddenKinds.filter((hidden) => hidden !== kind);
  void choose('hiddenKinds', others.length < hiddenKinds.length ? others : [...hiddenKinds, kind]);
}

export function muteSource(conversationId: string) {
  const { mutedIds } = feedState.getState();
  if (!mutedIds.includes(conversationId)) void choose('mutedConversationIds', [...mutedIds, conversationId]);
}

export function unmuteSource(conversationId: string) {
  const { mutedIds } = feedState.getState();
  const others = mutedIds.filter((id) => id !== conversationId);
  void choose('mutedConversationIds', others).then(reloadLists);
}

/** Forgets sources that this device no longer lists. The server keeps them in its own list. */
export function forgetMuted(ids: ReadonlySet<string>) {
  const { mutedIds } = feedState.getState();
  const others = mutedIds.filter((id) => !ids.has(id));
  if (others.length < mutedIds.length) show('mutedConversationIds', others);
}

const hasSame = (a: string[], b: string[]) => a.length === b.length && b.every((value) => a.includes(value));

/** Sends the changes that did not reach the server when they were made. */
export async function sendUnsentPreferences(): Promise<void> {
  const untold = await readUnsentPreferences();
  for (const field of FIELDS) if (untold?.[field]) await tell(field);
}

export async function syncPreferences(): Promise<void> {
  const writes = worldWrites();
  const { choices } = writes;
  try {
    await sendUnsentPreferences();
    const server = await getFeedPreferences();
    const untold = await readUnsentPreferences();
    if (writes.underWay > 0 || writes.choices !== choices || Object.keys(untold ?? {}).length > 0) return;
    // What an older version stored only on the device is sent to the server, once.
    const isFirst = untold === null && FIELDS.every((field) => server[field].length === 0);
    await saveUnsentPreferences({});
    if (isFirst && FIELDS.some((field) => choiceOf(field).length > 0)) {
      await Promise.all(FIELDS.map((field) => tell(field, allHidden(choiceOf(field)))));
      return;
    }
    const isBack = choiceOf('mutedConversationIds').some((id) => !server.mutedConversationIds.includes(id));
    for (const field of FIELDS) if (!hasSame(choiceOf(field), server[field])) show(field, server[field]);
    if (isBack) await reloadLists();
  } catch (error) {
    log('synchronising the preferences failed', { error: String(error) }); // retried the next time the feed is displayed
  }
}

/** Loads the muted sources, so that their list can name them. */
export async function loadMuted(): Promise<void> {
  try {
    const { conversations, users } = await getMutedFeedSources();
    await storeSources(conversations, users);
  } catch (error) {
    log('loading the muted sources failed', { error: String(error) }); // they have no names until then
  }
}

async function readStored(field: Field): Promise<string[] | null> {
  const json = await decoyAwareVaultEntry(STORED[field])
    .read()
    .catch(() => null);
  try {
    const list: unknown = json && JSON.parse(json);
    return Array.isArray(list) ? list.filter((value) => typeof value === 'string') : null;
  } catch {
    return null;
  }
}

export async function showStoredPreferences(): Promise<void> {
  const { choices } = worldWrites();
  const stored = await rejectIfAccountChanged(Promise.all(FIELDS.map(readStored)));
  if (worldWrites().choices !== choices) return;
  for (const [index, value] of stored.entries()) {
    if (value) feedState.setState({ [SHOWN[FIELDS[index]!]]: value });
  }
}

/** The next user starts with their own preferences. Called once, for the life of the process. */
export function clearPreferencesOnSignOut() {
  onSessionEnding((isHere) => {
    if (!isHere) return;
    for (const name of Object.values(STORED)) deleteItem(name).catch(() => {}); // the first sync replaces it
  });
}
