import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { AccountChangedError } from '@/core/current-account';
import type { Contact } from '@/model/types/people';
import type { LocalConversationRecord } from '@/storage/types';
import { useAppAlertStore } from '@/store/alert-store';
import { useAuthStore } from '@/store/auth-store';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useWidePaneStore } from '@/store/layout-store';
import {
  askForSecretPhrase,
  confirmDeleteDirect,
  leaveOrDeleteGroup,
  moveOutOfSecret,
  moveToSecret,
  toggleContact,
} from './chat-actions';

vi.mock('expo-router', () => ({ router: {} }));

let folder: string;
/** Requests sent to the server and, last, whether the chat was removed from the list. */
let steps: string[];
let status: number;
/** The only request that the server rejects. */
let rejectedRequest: string | null;

beforeAll(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'kestrup-chat-actions-'));
  vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
  vi.stubGlobal('fetch', async (url: string, { method = 'GET' }: RequestInit) => {
    const step = `${method} ${new URL(url).pathname}`;
    if (method !== 'GET') steps.push(step);
    return Response.json({ scheduled: [] }, { status: step === rejectedRequest ? 500 : status });
  });
  setActiveAccountScope('me');
  useAuthStore.setState({ user: { id: 'me' } as never });
  useConversationListStore.setState({
    hideConversation: async () => void steps.push('hidden'),
    syncFromServer: async () => void steps.push('synced'),
  });
});
beforeEach(() => {
  steps = [];
  status = 200;
  rejectedRequest = null;
  useAppAlertStore.setState({ queue: [] });
});
afterAll(() => {
  setActiveAccountScope(null);
  rmSync(folder, { recursive: true, force: true });
});

const alerts = () => useAppAlertStore.getState().queue;
const chat = (fields: Partial<LocalConversationRecord>) =>
  ({
    conversationId: 'c',
    participantId: 'anna',
    participantDisplayName: ' ',
    ...fields,
  }) as LocalConversationRecord;

const FAILED = 'Не удалось выполнить действие';
const CLEAR_REQUEST = 'POST /conversations/c/clear-history';
const LEAVE_REQUEST = 'DELETE /conversations/c/members/me';

test.each([
  [
    'a person',
    { participantUsername: 'anna_k' },
    'Также удалить для anna_k',
    false,
    [CLEAR_REQUEST, 'hidden'],
  ],
  [
    'a person, for both sides',
    { participantDisplayName: 'Анна' },
    'Также удалить для Анна',
    true,
    ['POST /conversations/c/delete-for-all', 'hidden'],
  ],
  [
    'a bot, which is also blocked,',
    { participantIsBot: true },
    'Заблокировать бота',
    true,
    ['POST /blocks/anna', CLEAR_REQUEST, 'POST /bot-platform/bots/by-user/anna/block', 'hidden'],
  ],
])('a chat with %s is deleted', async (_, fields, label, isChecked, expected) => {
  confirmDeleteDirect(chat({ type: 'direct', ...fields }));
  const [confirmation] = alerts();
  expect(confirmation?.options?.checkbox?.label).toBe(label);
  confirmation?.buttons[1]?.onPress?.(undefined, isChecked);
  await vi.waitFor(() => expect(steps).toEqual(expected));
});

test('a chat with a bot is deleted even if blocking the bot fails', async () => {
  rejectedRequest = 'POST /blocks/anna';
  confirmDeleteDirect(chat({ type: 'direct', participantIsBot: true }));
  alerts()[0]?.buttons[1]?.onPress?.(undefined, true);
  await vi.waitFor(() => expect(steps).toEqual([rejectedRequest, CLEAR_REQUEST, 'hidden']));
  expect(alerts()[1]?.title).toBe('Не удалось заблокировать');
});

test('if deleting for both sides is forbidden, the user is told to delete the chat only for themselves', async () => {
  status = 403;
  confirmDeleteDirect(chat({ type: 'direct' }));
  alerts()[0]?.buttons[1]?.onPress?.(undefined, true);
  await vi.waitFor(() => expect(alerts()[1]?.message).toContain('только у себя'));
  expect(steps).toEqual(['POST /conversations/c/delete-for-all']);
});

test('a chat stays in the list if the server fails to delete it, and the user sees an error', async () => {
  status = 500;
  confirmDeleteDirect(chat({ type: 'direct' }));
  expect(alerts()[0]?.message).toBe('Удалить чат с собеседника без возможности восстановления?');
  alerts()[0]?.buttons[1]?.onPress?.();
  await vi.waitFor(() => expect(alerts()[1]?.title).toBe(FAILED));
  expect(steps).toEqual([CLEAR_REQUEST]);
});

test.each([
  ['MEMBER', [LEAVE_REQUEST, 'synced']],
  ['OWNER', [CLEAR_REQUEST, 'hidden']],
] as const)(
  'deleting a group as %s: a member leaves it, the owner only clears it',
  async (myRole, expected) => {
    await leaveOrDeleteGroup(chat({ type: 'group', myRole }));
    expect(steps).toEqual(expected);
  },
);

test('leaving a group closes its pane; a failure is explained and keeps the pane open', async () => {
  const group = chat({ type: 'group', myRole: 'MEMBER' });
  useWidePaneStore.getState().select('c');
  status = 400;
  await leaveOrDeleteGroup(group);
  expect(alerts()).toMatchObject([
    { title: FAILED, message: expect.stringMatching(/^Сначала назначьте администратора/) },
  ]);
  expect(useWidePaneStore.getState().chatId).toBe('c');
  status = 200;
  await leaveOrDeleteGroup(group);
  expect(useWidePaneStore.getState().chatId).toBeNull();
});

test('a failure to add a contact is reported', async () => {
  status = 403;
  toggleContact(chat({}));
  const message = 'Не удалось добавить контакт. Проверьте соединение и попробуйте снова.';
  await vi.waitFor(() => expect(alerts()).toMatchObject([{ title: FAILED, message }]));
});

test('a contact is removed only after confirmation', async () => {
  useContactsStore.setState({ contactsById: { anna: { id: 'anna', displayName: 'Анна' } as Contact } });
  toggleContact(chat({}));
  const [confirmation] = alerts();
  expect(confirmation).toMatchObject({ title: 'Удалить контакт?', message: expect.stringMatching(/^Анна /) });
  expect(steps).toEqual([]);
  confirmation?.buttons[1]?.onPress?.();
  await vi.waitFor(() => expect(steps).toEqual(['DELETE /contacts/anna']));
});

test.each([
  ['hides it if another device has set the phrase', true, {}, null],
  ['asks the user to set a phrase if there is none', true, null, 'Скрытые чаты'],
  ['shows an error if the phrase cannot be loaded', false, null, 'Ошибка'],
])('hiding a chat without a known phrase %s', async (_, isLoaded, verifier, alertTitle) => {
  const hidden: string[] = [];
  useConversationListStore.setState({ setSecret: async (id) => void hidden.push(id) });
  const load = async () => {
    useHiddenChatsStore.setState({ verifier: verifier as never });
    return isLoaded;
  };
  useHiddenChatsStore.setState({ load, verifier: null });
  await askForSecretPhrase(chat({}));
  expect(hidden).toEqual(alertTitle ? [] : ['c']);
  expect(alerts().map(({ title }) => title)).toEqual(alertTitle ? [alertTitle] : []);
});

test('the next user does not learn that the previous one was hiding a chat or showing it again', async () => {
  useConversationListStore.setState({ setSecret: () => Promise.reject(new AccountChangedError()) });
  for (const move of [moveToSecret, moveOutOfSecret]) await move(chat({}));
  expect(alerts()).toEqual([]);
});
