import { beforeEach, expect, test, vi } from 'vitest';
import type { Contact } from '@/model/types/people';
import {
  deleteLocalContactsNotIn,
  getContactAliasCache,
  listLegacyContactPhotos,
  listLocalContacts,
  upsertContactAliasCache,
  upsertLocalContacts,
} from './contacts';
import {
  clearLocalDeviceState,
  getLocalDeviceState,
  saveLocalDeviceState,
  updatePrekeyUploadState,
} from './device-state';
import { loadFeedCache, loadFeedCacheByPrefix, saveFeedCache } from './feed-cache';
import { ensureActiveKeyState, getActiveKeyVersion, readGroupKeyState } from './group-key-state';
import { getLocalDb } from './local-db';
import { enqueuePendingOperation, listPendingOperations } from './pending-operations';
import { deleteLocalSpacesNotIn, listLocalSpaces, upsertLocalSpaces } from './spaces';
import { signInNewUser, space } from './test-fixtures';
import {
  getContactSyncSettings,
  getProfileReminderDismissals,
  getSavedBotCards,
  saveBotCards,
  setPhoneReminderDismissed,
  setSyncContactsEnabled,
} from './ui-state';

beforeEach(() => {
  signInNewUser();
});

const contact = (id: string, fields: Partial<Contact> = {}) =>
  ({
    id,
    username: null,
    displayName: null,
    avatar: null,
    isOnline: false,
    lastSeenAt: null,
    ...fields,
  }) as Contact;

test('contacts are sorted by name, and an invalid one does not affect the others', async () => {
  await upsertLocalContacts([
    contact('1', { username: 'Boris' }),
    contact(null as never, { username: 'nobody' }),
    contact('2', { username: 'anna' }),
    contact('3', { username: '', email: 'august@example.org' }),
  ]);
  const contacts = await listLocalContacts();
  expect(contacts.map(({ id }) => id)).toEqual(['2', '3', '1']);
  expect(contacts[0]).toMatchObject({ email: '', readinessReason: 'READY', aliasVersion: 0 });
});

test('decrypted values outlive their contact, and a photo stored by an older version survives every refresh', async () => {
  await upsertLocalContacts([contact('1')]);
  const db = await getLocalDb();
  await db.run("UPDATE local_contacts SET customPhotoUri = 'file:///old'");
  await upsertLocalContacts([contact('1')]);
  expect((await listLegacyContactPhotos()).get('1')).toBe('file:///old');
  await db.run('INSERT INTO local_contact_custom_photos (contactUserId, customPhotoUri) VALUES (?, NULL)', [
    '1',
  ]);
  expect((await listLegacyContactPhotos()).get('1')).toBeNull();

  const noAlias = { contactUserId: '1', decryptedAlias: null, decryptedAliasVersion: 2 };
  await upsertContactAliasCache(noAlias);
  await deleteLocalContactsNotIn([]);
  expect(await listLocalContacts()).toEqual([]);
  expect(await getContactAliasCache('1')).toEqual(noAlias);
});

test('spaces follow the server and keep their decrypted names', async () => {
  await upsertLocalSpaces([space('a', { createdAt: 'first' }), space('b')], { a: 'Работа' });
  await upsertLocalSpaces([space('b'), space('a', { createdAt: 'second' })], { b: 'Дом' });
  await upsertLocalSpaces([]);
  expect(await listLocalSpaces()).toMatchObject([
    { id: 'b', decryptedName: 'Дом', sortOrder: 0 },
    { id: 'a', decryptedName: 'Работа', createdAt: 'first', sortOrder: 1 },
  ]);
  await deleteLocalSpacesNotIn(['b']);
  expect(await listLocalSpaces()).toHaveLength(1);
});

test('settings are on by default and do not affect each other', async () => {
  await saveBotCards('{}');
  expect(await getContactSyncSettings()).toEqual({
    syncContactsEnabled: true,
    frequentContactsHintEnabled: true,
  });
  await setSyncContactsEnabled(false);
  await saveBotCards('{"a":1}');
  expect((await getContactSyncSettings()).syncContactsEnabled).toBe(false);
  expect(await getSavedBotCards()).toBe('{"a":1}');
});

test('a dismissed reminder comes back after three days', async () => {
  const threeDaysMs = 3 * 24 * 60 * 60 * 1000;
  vi.useFakeTimers({ toFake: ['Date'], now: 0 });
  try {
    await setPhoneReminderDismissed();
    vi.setSystemTime(threeDaysMs - 1);
    const dismissals = { phoneReminderDismissed: true, birthdayReminderDismissed: false };
    expect(await getProfileReminderDismissals()).toEqual(dismissals);
    vi.setSystemTime(threeDaysMs);
    expect((await getProfileReminderDismissals()).phoneReminderDismissed).toBe(false);
  } finally {
    vi.useRealTimers();
  }
});

test('cached texts are found by the prefix of their key', async () => {
  for (const key of ['chatOpen:a', 'chatOpen:b', 'chatOpen', 'list:a']) await saveFeedCache(key, '1');
  await saveFeedCache('chatOpen:a', '2');
  expect((await loadFeedCacheByPrefix('chatOpen:')).map(({ key }) => key).sort()).toEqual([
    'chatOpen:a',
    'chatOpen:b',
  ]);
  expect(await loadFeedCache('chatOpen:a')).toBe('2');
});

test('changes with the same key replace each other, even if they are made at the same time', async () => {
  const change = (operationId: string, payload: Record<string, unknown>) =>
    enqueuePendingOperation({
      operationId,
      dedupeKey: 'prefs:chat',
      kind: 'conversation_prefs',
      conversationId: 'chat',
      targetId: null,
      payload,
      mergePayload: true,
    });
  await Promise.all([
    change('1', { muted: true }),
    change('2', { pinned: true }),
    change('3', { muted: false }),
  ]);
  expect(await listPendingOperations()).toMatchObject([
    { operationId: '3', payload: { muted: false, pinned: true }, attemptCount: 0 },
  ]);
  await expect(change(null as never, { muted: true })).rejects.toThrow();
  // A change that cannot be stored does not remove the stored one.
  expect(await listPendingOperations()).toHaveLength(1);
  const db = await getLocalDb();
  await db.run("UPDATE pending_operations SET payload = 'broken'");
  expect((await listPendingOperations())[0]?.payload).toBeNull();
  await change('4', { archived: true });
  expect((await listPendingOperations())[0]?.payload).toEqual({ archived: true });
});

test('a device is registered for one account only', async () => {
  const state = {
    deviceId: 'device',
    identityPublicKey: 'key',
    registeredAt: 'now',
    lastPrekeyUploadAt: null,
    lastPrekeyCount: null,
  };
  await updatePrekeyUploadState('now', 5);
  expect(await getLocalDeviceState()).toBeNull();
  await saveLocalDeviceState(state);
  await updatePrekeyUploadState('later', 5);
  expect(await getLocalDeviceState()).toEqual({ ...state, lastPrekeyUploadAt: 'later', lastPrekeyCount: 5 });
  signInNewUser();
  expect(await getLocalDeviceState()).toBeNull();
  await saveLocalDeviceState(state);
  await clearLocalDeviceState();
  expect(await getLocalDeviceState()).toBeNull();
});

test('groups use their last known key version, direct chats have none', async () => {
  expect(await ensureActiveKeyState('direct', 'direct', 7)).toBe(0);
  expect(await readGroupKeyState('direct')).toBeNull();
  expect(await ensureActiveKeyState('group', 'group', 3)).toBe(3);
  expect(await ensureActiveKeyState('group', 'group', 2)).toBe(2);
  expect(await ensureActiveKeyState('group', 'group', null)).toBe(0);
  expect(await getActiveKeyVersion('group')).toBe(2);
});
