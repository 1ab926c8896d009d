import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { setActiveAccountScope } from '@/core/account-scope';
import type { ConversationDetail } from '@/model/types/chats';
import { chat } from '@/storage/test-fixtures';
import { useAppLockStore } from '@/store/app-lock-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { createStaleResponseGuard } from '@/tools/stale-response-guard';
import { setPins } from '../actions/pin';
import type { ChatView } from '../chat-view';
import { loadDetail } from './use-chat-detail';

vi.mock('expo-router', () => ({ router: {} }));

const FAILED = 'Не удалось загрузить чат';
const listed = { id: 'chat', type: 'direct' } as ConversationDetail;
const createView = (detail: ConversationDetail | null) =>
  ({
    chatId: 'chat',
    store: createStore(() => ({ detail, loadError: null })),
    detailGuard: createStaleResponseGuard(),
  }) as unknown as ChatView;
const respond = (status: number, body: object = {}) => new Response(JSON.stringify(body), { status });

beforeEach(() => setActiveAccountScope('me'));
afterEach(() => {
  vi.unstubAllGlobals();
  setActiveAccountScope(null);
});

test.each([
  ['a chat that no longer exists', FAILED, 404, listed],
  ['a request that timed out', null, 408, listed],
  ['a busy server', null, 429, listed],
  ['a server error', null, 500, listed],
  ['a server error without local data', FAILED, 500, null],
])('%s leads to the error %j', async (_, error, status, detail) => {
  vi.stubGlobal('fetch', async () => respond(status));
  const view = createView(detail);
  await loadDetail(view);
  expect(view.store.getState()).toMatchObject({ detail, loadError: error });
});

test('two views of a chat each handle their own response, whichever arrives first', async () => {
  const first = Promise.withResolvers<Response>();
  const responses = [first.promise, Promise.resolve(respond(200, { conversation: listed }))];
  vi.stubGlobal('fetch', () => responses.shift());
  const views = [createView(null), createView(null)];
  const loads = [loadDetail(views[0]!)];
  await vi.waitFor(() => expect(responses).toHaveLength(1));
  loads.push(loadDetail(views[1]!));
  await loads[1];
  first.resolve(respond(200, { conversation: listed }));
  await loads[0];
  for (const view of views) expect(view.store.getState().detail).toMatchObject({ id: 'chat' });
});

test('a real chat does not open behind the decoy PIN', async () => {
  const request = vi.fn(async () => respond(200, { conversation: listed }));
  vi.stubGlobal('fetch', request);
  useAppLockStore.setState({ decoyMode: true });
  const view = createView(null);
  await loadDetail(view);
  useAppLockStore.setState({ decoyMode: false });
  expect(view.store.getState()).toMatchObject({ detail: null, loadError: FAILED });
  expect(request).not.toHaveBeenCalled();
});

test('a response older than the chat list does not restore a lost role', async () => {
  const listedNow = chat({ type: 'group', myRole: 'MEMBER', groupStateVersion: 3 });
  useConversationListStore.setState({ conversations: [listedNow] });
  const conversation = { id: 'chat', type: 'group', myRole: 'ADMIN', groupStateVersion: 2 };
  vi.stubGlobal('fetch', async () => respond(200, { conversation }));
  const view = createView(null);
  await loadDetail(view);
  expect(view.store.getState().detail?.myRole).toBe('MEMBER');
});

test('a late response does not undo changes made since it was requested', async () => {
  const view = createView(listed);
  const pinned = { messageId: 'm1', pinnedAt: '2026-12-22T12:00:00Z', pinnedBy: 'anna', previewText: null };
  const responses = [{}, { pinnedMessages: [pinned] }];
  const request = vi.fn(async () => {
    if (responses.length === 2) setPins(view, () => [pinned]);
    return respond(200, { conversation: { ...listed, ...responses.shift() } });
  });
  vi.stubGlobal('fetch', request);
  await loadDetail(view);
  expect(request).toHaveBeenCalledTimes(2);
  expect(view.store.getState().detail?.pinnedMessages).toMatchObject([{ messageId: 'm1' }]);
});

test('of two concurrent loads, the one that started last wins', async () => {
  const view = createView(listed);
  const older = Promise.withResolvers<Response>();
  const request = vi.fn(async () => respond(200, { conversation: { ...listed, title: 'now' } }));
  vi.stubGlobal('fetch', request.mockReturnValueOnce(older.promise));
  const loads = [loadDetail(view), loadDetail(view)];
  await loads[1];
  older.resolve(respond(200, { conversation: { ...listed, title: 'before' } }));
  await loads[0];
  expect(view.store.getState().detail?.title).toBe('now');
});

test('a response for one account never reaches the next one', async () => {
  const view = createView(listed);
  vi.stubGlobal('fetch', async () => {
    setActiveAccountScope('somebody else');
    return respond(200, { conversation: { ...listed, title: 'Чужое' } });
  });
  await loadDetail(view);
  expect(view.store.getState()).toMatchObject({ detail: listed, loadError: null });
});
