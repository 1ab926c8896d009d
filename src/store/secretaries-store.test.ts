import { beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { AccountChangedError } from '@/core/current-account';
import type { SecretariesSettings } from '@/model/types/bots';
import { ApiError } from '@/session/api-client';
import { useConversationListStore } from './conversation-list-store';

const server = vi.hoisted(() => ({
  settings: {} as SecretariesSettings,
  fails: false,
  delay: Promise.resolve(),
}));
const encryptHistory = vi.hoisted(() => vi.fn(async () => 0));
vi.mock('@/messaging/assistant-history', () => ({ sealRecentHistoryToBot: encryptHistory }));
vi.mock('@/api/secretaries-api', () => ({
  async getSecretaries() {
    const settings = structuredClone(server.settings);
    await server.delay;
    return settings;
  },
  async saveSecretaries(choice: Partial<SecretariesSettings>) {
    if (server.fails) throw new ApiError(500, null);
    server.settings = { ...server.settings, ...structuredClone(choice) };
    return structuredClone(server.settings);
  },
}));
const { useSecretariesStore } = await import('./secretaries-store');

const rule = (botUserId: string | null, scope = {}) => ({
  botUserId,
  spaceId: null,
  conversationId: null,
  ...scope,
});
const store = () => useSecretariesStore.getState();

beforeEach(() => {
  server.settings = { paused: false, rules: [rule('any')], botUserIds: ['any', 'other'] };
  server.fails = false;
});

test('a change made before anything was loaded keeps all other rules', async () => {
  const change = store().setRule({ kind: 'chat', conversationId: 'a' }, null);
  expect(store().rules).toEqual([rule(null, { conversationId: 'a' })]);
  await Promise.all([change, store().setRule({ kind: 'space', spaceId: 's' }, 'other')]);
  const allRules = [rule('any'), rule(null, { conversationId: 'a' }), rule('other', { spaceId: 's' })];
  expect([server.settings.rules, store().rules]).toEqual([allRules, allRules]);
  await store().setRule({ kind: 'chat', conversationId: 'a' }, undefined);
  await store().setRule({ kind: 'default' }, null);
  expect(server.settings.rules).toEqual([rule('other', { spaceId: 's' })]);
});

test('a late response does not restore old settings', async () => {
  let release = () => {};
  server.delay = new Promise((resolve) => {
    release = resolve;
  });
  const loading = store().load();
  server.delay = Promise.resolve();
  const change = store().setPaused(true);
  setTimeout(release, 10);
  await Promise.all([loading, change]);
  expect(store().paused).toBe(true);
});

test.each([0, 1])(
  'a change pending after %i responses is not saved for the next user',
  async (responseCount) => {
    setActiveAccountScope('anna');
    let release = () => {};
    server.delay = new Promise((resolve) => {
      release = resolve;
    });
    const earlierLoad = responseCount === 0 ? store().load() : null;
    const change = store().setRule({ kind: 'default' }, 'other');
    const otherChange = store().setPaused(true);
    setActiveAccountScope('boris');
    const settingsOfBoris = structuredClone(server.settings);
    release();
    await earlierLoad;
    await expect(change).rejects.toThrow(AccountChangedError);
    await expect(otherChange).rejects.toThrow(AccountChangedError);
    expect(server.settings).toEqual(settingsOfBoris);
    expect(store()).toMatchObject({ loaded: false, rules: [], paused: false });
  },
);

test('a change that the server rejects is reverted and reported to the caller', async () => {
  await store().load();
  server.fails = true;
  const change = store().setPaused(true);
  expect(store().paused).toBe(true);
  await expect(change).rejects.toThrow();
  expect(store()).toMatchObject({ paused: false, rules: [rule('any')] });
});

test('a bot receives the last days of the chats in which it starts to reply', async () => {
  encryptHistory.mockClear();
  const chat = (conversationId: string, others = {}) => ({
    conversationId,
    type: 'direct',
    spaceId: null,
    lastMessageAt: new Date().toISOString(),
    ...others,
  });
  useConversationListStore.setState({
    conversations: [chat('a'), chat('old', { lastMessageAt: '2020-01-01T00:00:00Z' }), chat('b')] as never,
  });
  await store().setRule({ kind: 'chat', conversationId: 'b' }, 'any');
  expect(encryptHistory).not.toHaveBeenCalled();
  await store().setRule({ kind: 'default' }, 'other');
  await vi.waitFor(() => expect(encryptHistory.mock.calls).toEqual([['a', 'other']]));
});
