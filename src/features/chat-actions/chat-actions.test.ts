import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { AccountChangedError } from '@/core/current-account';
import { blockUser } from '@/features/people/block-actions';
import type { Contact } from '@/model/types/people';
import type { LocalConversationRecord } from '@/storage/types';
import { useAppAlertStore } from '@/store/alert-store';
import { useAuthStore } from '@/store/auth-store';
import { useBlockedUsersStore } from '@/store/blocked-users-store';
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
import { applyReportConsequence } from './report-consequence';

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
    'a chat with a person is deleted only for the user',
    {
      participant: { participantUsername: 'anna_k' },
      checkboxLabel: 'Также удалить для anna_k',
      isChecked: false,
      expectedSteps: [CLEAR_REQUEST, 'hidden'],
    },
  ],
  [
    'a chat with a person is deleted for both sides if the user ticks the box',
    {
      participant: { participantDisplayName: 'Анна' },
      checkboxLabel: 'Также удалить для Анна',
      isChecked: true,
      expectedSteps: ['POST /conversations/c/delete-for-all', 'hidden'],
    },
  ],
  [
    'a chat with a bot is deleted and the bot is blocked if the user ticks the box',
    {
      participant: { participantIsBot: true },
      checkboxLabel: 'Заблокировать бота',
      isChecked: true,
      expectedSteps: [
        'POST /blocks/anna',
        CLEAR_REQUEST,
        'POST /bot-platform/bots/by-user/anna/block',
        'hidden',
      ],
    },
  ],
])('%s', async (_, { participant, checkboxLabel, isChecked, expectedSteps }) => {
  confirmDeleteDirect(chat({ type: 'direct', ...participant }));
  const [confirmation] = alerts();
  expect(confirmation?.options?.checkbox?.label).toBe(checkboxLabel);
  confirmation?.buttons[1]?.onPress?.(undefined, isChecked);
  await vi.waitFor(() => expect(steps).toEqual(expectedSteps));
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
  ['a member who deletes a group leaves it', 'MEMBER', [LEAVE_REQUEST, 'synced']],
  ['an owner who deletes a group only clears its history', 'OWNER', [CLEAR_REQUEST, 'hidden']],
] as const)('%s', async (_, myRole, expectedSteps) => {
  await leaveOrDeleteGroup(chat({ type: 'group', myRole }));
  expect(steps).toEqual(expectedSteps);
});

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
  ['hides it if another device has set the phrase', { isLoaded: true, verifier: {}, alertTitle: null }],
  [
    'asks the user to set a phrase if there is none',
    { isLoaded: true, verifier: null, alertTitle: 'Скрытые чаты' },
  ],
  [
    'shows an error if the phrase cannot be loaded',
    { isLoaded: false, verifier: null, alertTitle: 'Ошибка' },
  ],
])('hiding a chat without a known phrase %s', async (_, { isLoaded, verifier, alertTitle }) => {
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

test('the next user does not learn that the previous one has reported or blocked someone', async () => {
  useBlockedUsersStore.setState({ block: () => Promise.reject(new AccountChangedError()) });
  const request = { id: 1, subject: 'user', target: { targetUserId: 'boris' } } as const;
  await expect(applyReportConsequence(request)).rejects.toThrow(AccountChangedError);
  await blockUser({ id: 'boris' }, 'Борис');
  expect(alerts()).toEqual([]);
});

test('the next user does not learn that the previous one was hiding a chat or showing it again', async () => {
  useConversationListStore.setState({ setSecret: () => Promise.reject(new AccountChangedError()) });
  for (const move of [moveToSecret, moveOutOfSecret]) await move(chat({}));
  expect(alerts()).toEqual([]);
});
