import { getFeedPreferences, getMutedFeedSources, updateFeedPreferences } from '@/api/feed-api';
import { perWorld } from '@/core/account-store';
import { createDevLogger } from '@/core/dev-logger';
import { createKeyedQueue } from '@/core/keyed-queue';
import { forThisAccount, isDecoyMode } from '@/core/this-account';
import type { FeedPreferences, FeedSourceKind } from '@/model/types/feed';
import { deleteItem, getItem, setItem } from '@/platform/secure-store';
import { loadFeedCache, saveFeedCache } from '@/storage/feed-cache';
import { onSessionEnding } from '@/store/auth-store';
import { renewLists } from './loading';
import { learn } from './sources';
import { feedState } from './state';

/** What the user does not want to see: on this device, and on the server for his others. */

const log = createDevLogger('feed-preferences');

type Field = keyof FeedPreferences;

/** Where each list lies on the device, and in the store. */
const STORED = { hiddenKinds: 'feedHiddenKinds', mutedConversationIds: 'feedMutedIds' } as const;
const SHOWN = { hiddenKinds: 'hiddenKinds', mutedConversationIds: 'mutedIds' } as const;
const FIELDS = Object.keys(STORED) as Field[];

/** In the account's cache of texts: the fields that the server was not told of yet. Missing before the first sync. */
const UNTOLD_KEY = 'feedPreferencesUntold';

const worldWrites = perWorld(() => ({
  inTurn: createKeyedQueue(),
  /** Raised by each choice of the user. */
  choices: 0,
  underWay: 0,
}));

const choiceOf = (field: Field): string[] => feedState.getState()[SHOWN[field]];

function show(field: Field, value: string[]) {
  feedState.setState({ [SHOWN[field]]: value });
  setItem(STORED[field], JSON.stringify(value)).catch((error) => log('not kept', { error: String(error) })); // the server has it
}

async function readUntold(): Promise<Field[] | null> {
  const json = await forThisAccount(loadFeedCache(UNTOLD_KEY));
  return json === null ? null : JSON.parse(json);
}

const keepUntold = (fields: Field[]) => saveFeedCache(UNTOLD_KEY, JSON.stringify(fields));

async function noteUntold(field: Field, isUntold: boolean) {
  const untold = await readUntold();
  if (!untold || untold.includes(field) === isUntold) return;
  await keepUntold(isUntold ? [...untold, field] : untold.filter((other) => other !== field));
}

/** Never fails: the next sync tells what the server did not get. */
async function tell(field: Field): Promise<void> {
  const writes = worldWrites();
  writes.underWay += 1;
  try {
    await writes.inTurn(field, async () => {
      await noteUntold(field, true);
      const value = choiceOf(field);
      await forThisAccount(updateFeedPreferences({ [field]: value }));
      if (choiceOf(field) === value) await noteUntold(field, false);
    });
  } catch (error) {
    log('not told', { field, error: String(error) });
  } finally {
    writes.underWay -= 1;
  }
}

function choose(field: Field, value: string[]): Promise<void> {
  if (isDecoyMode()) return Promise.resolve();
  worldWrites().choices += 1;
  show(field, value);
  return tell(field);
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
  void choose('mutedConversationIds', others).then(renewLists);
}

/** For sources that this device does not list any more. The server keeps them in its own list. */
export function forgetMuted(ids: ReadonlySet<string>) {
  const { mutedIds } = feedState.getState();
  const others = mutedIds.filter((id) => !ids.has(id));
  if (others.length < mutedIds.length) show('mutedConversationIds', others);
}

const hasSame = (a: string[], b: string[]) => a.length === b.length && b.every((value) => a.includes(value));

export async function syncPreferences(): Promise<void> {
  if (isDecoyMode()) return;
  const writes = worldWrites();
  const { choices } = writes;
  try {
    const untold = await readUntold();
    for (const field of untold ?? []) await tell(field);
    const server = await forThisAccount(getFeedPreferences());
    const stillUntold = await readUntold();
    if (writes.underWay > 0 || writes.choices !== choices || stillUntold?.length) return;
    // What an older version kept on the device alone goes to the server, once.
    const isFirst = untold === null && FIELDS.every((field) => server[field].length === 0);
    await keepUntold([]);
    if (isFirst && FIELDS.some((field) => choiceOf(field).length > 0)) {
      await Promise.all(FIELDS.map(tell));
      return;
    }
    const isBack = choiceOf('mutedConversationIds').some((id) => !server.mutedConversationIds.includes(id));
    for (const field of FIELDS) if (!hasSame(choiceOf(field), server[field])) show(field, server[field]);
    if (isBack) await renewLists();
  } catch (error) {
    log('not synchronised', { error: String(error) }); // the next time the feed is shown
  }
}

/** So that the list of muted sources can name them. */
export async function loadMuted(): Promise<void> {
  try {
    const { conversations, users } = await forThisAccount(getMutedFeedSources());
    await learn(conversations, users);
  } catch (error) {
    log('muted sources not loaded', { error: String(error) }); // they have no names until then
  }
}

async function readStored(field: Field): Promise<string[] | null> {
  const json = await getItem(STORED[field]).catch(() => null);
  try {
    const list: unknown = json && JSON.parse(json);
    return Array.isArray(list) ? list.filter((value) => typeof value === 'string') : null;
  } catch {
    return null;
  }
}

export async function showStoredPreferences(): Promise<void> {
  if (isDecoyMode()) return;
  const { choices } = worldWrites();
  const stored = await forThisAccount(Promise.all(FIELDS.map(readStored)));
  if (worldWrites().choices !== choices) return;
  for (const [index, value] of stored.entries()) {
    if (value) feedState.setState({ [SHOWN[FIELDS[index]!]]: value });
  }
}

/** The next person begins with his own. Called once, for the life of the process. */
export function forgetPreferencesAtSignOut() {
  onSessionEnding(() => {
    for (const name of Object.values(STORED)) deleteItem(name).catch(() => {}); // the first sync replaces it
  });
}
