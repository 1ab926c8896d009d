/** What the user has hidden from the feed, stored here and on the server for their other devices. */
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

const log = createDevLogger('feed-preferences');

type Field = keyof FeedPreferences;

/** The names of the lists on the device, and in the store. */
const STORAGE_KEYS = { hiddenKinds: 'feedHiddenKinds', mutedConversationIds: 'feedMutedIds' } as const;
const STATE_KEYS = { hiddenKinds: 'hiddenKinds', mutedConversationIds: 'mutedIds' } as const;
const FIELDS = Object.keys(STORAGE_KEYS) as Field[];

/**
 * Changes that the server has not received yet: true for what was hidden, false for what is shown again. Only
 * these are applied to the server's lists, which may have changed on other devices in the meantime.
 */
type UnsentPreferences = Partial<Record<Field, Readonly<Record<string, boolean>>>>;

/** In the account's text cache. Missing before the first sync. */
const UNSENT_PREFERENCES_KEY = 'feedPreferencesUntold';

const getWrites = perAccountAndMode(() => ({
  queue: createKeyedQueue(),
  /** Incremented with each change by the user. */
  changeCount: 0,
  pendingCount: 0,
}));

const getPreference = (field: Field): string[] => feedState.getState()[STATE_KEYS[field]];

function showAndStore(field: Field, value: string[]) {
  feedState.setState({ [STATE_KEYS[field]]: value });
  decoyAwareVaultEntry(STORAGE_KEYS[field])
    .write(JSON.stringify(value))
    .catch((error) => log('storing a preference failed', { error: String(error) })); // the server has it
}

const markHidden = (values: string[]) => Object.fromEntries(values.map((value) => [value, true]));

async function readUnsentPreferences(): Promise<UnsentPreferences | null> {
  const json = await loadFeedCache(UNSENT_PREFERENCES_KEY);
  const unsent: UnsentPreferences | Field[] | null = json === null ? null : JSON.parse(json);
  if (!Array.isArray(unsent)) return unsent;
  // An older version stored only the names of the lists.
  return Object.fromEntries(unsent.map((field) => [field, markHidden(getPreference(field))]));
}

const saveUnsentPreferences = (unsent: UnsentPreferences) =>
  saveFeedCache(UNSENT_PREFERENCES_KEY, JSON.stringify(unsent));

/** Returns the differences: true for what is now hidden, false for what no longer is. */
const getToggled = (previous: string[], next: string[]): Record<string, boolean> => ({
  ...Object.fromEntries(previous.filter((value) => !next.includes(value)).map((value) => [value, false])),
  ...markHidden(next.filter((value) => !previous.includes(value))),
});

function applyToggled(list: string[], toggled: Readonly<Record<string, boolean>>): string[] {
  const others = list.filter((value) => !Object.hasOwn(toggled, value));
  return [...others, ...Object.keys(toggled).filter((value) => toggled[value])];
}

/** Changes what is recorded as unsent. Before the first sync, nothing is. */
const updateUnsent = (field: Field, update: (toggled: Record<string, boolean>) => Record<string, boolean>) =>
  getWrites().queue('unsent', async () => {
    const unsent = await readUnsentPreferences();
    if (!unsent) return;
    const { [field]: toggled = {}, ...others } = unsent;
    const updated = update(toggled);
    await saveUnsentPreferences(Object.keys(updated).length > 0 ? { ...others, [field]: updated } : others);
  });

/** Sends the user's changes. Never rejects: the next sync sends what the server did not receive. */
async function sendChanges(field: Field, newlyToggled: Record<string, boolean> = {}): Promise<void> {
  const writes = getWrites();
  writes.pendingCount += 1;
  try {
    // Before earlier changes have been sent: the app may close in the meantime.
    await updateUnsent(field, (toggled) => ({ ...toggled, ...newlyToggled }));
    await writes.queue('preferences', async () => {
      const preference = getPreference(field);
      const unsent = await readUnsentPreferences();
      // Before the first sync, the server knows nothing of what is hidden on this device.
      const toggled = unsent ? unsent[field] : { ...markHidden(preference), ...newlyToggled };
      if (!toggled) return; // sent with an earlier change
      const serverPreferences = await getFeedPreferences();
      const value = applyToggled(serverPreferences[field], toggled);
      await updateFeedPreferences({ [field]: value });
      const isSent = ([id, isHidden]: [string, boolean]) => toggled[id] === isHidden;
      await updateUnsent(field, (current) =>
        Object.fromEntries(Object.entries(current).filter((change) => !isSent(change))),
      );
      if (getPreference(field) === preference && !haveSameValues(preference, value))
        showAndStore(field, value);
    });
  } catch (error) {
    log('sending a preference failed', { field, error: String(error) });
  } finally {
    writes.pendingCount -= 1;
  }
}

function setPreference(field: Field, value: string[]): Promise<void> {
  getWrites().changeCount += 1;
  const toggled = getToggled(getPreference(field), value);
  showAndStore(field, value);
  return sendChanges(field, toggled);
}

export function toggleKind(kind: FeedSourceKind) {
  const { hiddenKinds } = feedState.getState();
  const isHidden = hiddenKinds.includes(kind);
  void setPreference(
    'hiddenKinds',
    isHidden ? hiddenKinds.filter((hidden) => hidden !== kind) : [...hiddenKinds, kind],
  );
}

export function muteSource(conversationId: string) {
  const { mutedIds } = feedState.getState();
  if (!mutedIds.includes(conversationId))
    void setPreference('mutedConversationIds', [...mutedIds, conversationId]);
}

export function unmuteSource(conversationId: string) {
  const { mutedIds } = feedState.getState();
  const others = mutedIds.filter((id) => id !== conversationId);
  void setPreference('mutedConversationIds', others).then(reloadLists);
}

/** Forgets sources that this device no longer lists. The server keeps them in its own list. */
export function forgetMuted(ids: ReadonlySet<string>) {
  const { mutedIds } = feedState.getState();
  const others = mutedIds.filter((id) => !ids.has(id));
  if (others.length < mutedIds.length) showAndStore('mutedConversationIds', others);
}

const haveSameValues = (a: string[], b: string[]) =>
  a.length === b.length && b.every((value) => a.includes(value));

/** Sends the changes that did not reach the server when they were made. */
export async function sendUnsentPreferences(): Promise<void> {
  const unsent = await readUnsentPreferences();
  for (const field of FIELDS) if (unsent?.[field]) await sendChanges(field);
}

export async function syncPreferences(): Promise<void> {
  const writes = getWrites();
  const { changeCount } = writes;
  try {
    await sendUnsentPreferences();
    const serverPreferences = await getFeedPreferences();
    const unsent = await readUnsentPreferences();
    const hasChangedMeanwhile = writes.pendingCount > 0 || writes.changeCount !== changeCount;
    if (hasChangedMeanwhile || Object.keys(unsent ?? {}).length > 0) return;
    // What an older version stored only on the device is sent to the server, once.
    const isFirstSync = unsent === null && FIELDS.every((field) => serverPreferences[field].length === 0);
    await saveUnsentPreferences({});
    if (isFirstSync && FIELDS.some((field) => getPreference(field).length > 0)) {
      await Promise.all(FIELDS.map((field) => sendChanges(field, markHidden(getPreference(field)))));
      return;
    }
    const hasUnmuted = getPreference('mutedConversationIds').some(
      (id) => !serverPreferences.mutedConversationIds.includes(id),
    );
    for (const field of FIELDS)
      if (!haveSameValues(getPreference(field), serverPreferences[field]))
        showAndStore(field, serverPreferences[field]);
    if (hasUnmuted) await reloadLists();
  } catch (error) {
    // Retried the next time the feed is displayed.
    log('synchronising the preferences failed', { error: String(error) });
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
  const json = await decoyAwareVaultEntry(STORAGE_KEYS[field])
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
  const { changeCount } = getWrites();
  const stored = await rejectIfAccountChanged(Promise.all(FIELDS.map(readStored)));
  if (getWrites().changeCount !== changeCount) return;
  for (const [index, value] of stored.entries()) {
    if (value) feedState.setState({ [STATE_KEYS[FIELDS[index]!]]: value });
  }
}

/** The next user starts with their own preferences. Called once, for the life of the process. */
export function clearPreferencesOnSignOut() {
  onSessionEnding((isInitiatingTab) => {
    if (!isInitiatingTab) return;
    // The first sync replaces it.
    for (const name of Object.values(STORAGE_KEYS)) deleteItem(name).catch(() => {});
  });
}
