import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { expect, test, vi } from 'vitest';
import type { UserSummary } from '@/model/types/people';
import { ApiError } from '@/session/api-client';
import { chat, signInNewUser } from '@/storage/test-fixtures';
import { useAppAlertStore } from '@/store/alert-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useAddMembers } from './use-add-members';

vi.mock('expo-router', () => ({ router: {} }));
vi.mock('@/crypto/device-registration', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  ensureDeviceRegistered: async () => ({ deviceId: 'device', isNewRegistration: false }),
}));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

let adding!: ReturnType<typeof useAddMembers>;
function Page() {
  adding = useAddMembers({
    target: 'group',
    async add(userId) {
      if (userId === 'anna') throw new ApiError(403, { message: 'SPACE_LIMIT_REACHED_FOR_INVITEE' });
      if (userId === 'vera') throw new ApiError(403, { message: 'E2E_MEMBER_NOT_READY' });
      if (userId === 'eva') throw new ApiError(403, { message: 'PRIVACY_GROUP_INVITES_RESTRICTED' });
    },
    getErrorText: () => 'Не вышло',
    getNotAddedText: (count, hasSpaceLimit) => `Не добавлено: ${count}${hasSpaceLimit ? ', лимит' : ''}`,
    createInviteText: async () => 'Приглашение',
  });
  return null;
}

test('a person at the space limit or without a device does not stop the next ones from being added', async () => {
  await act(async () => createRoot().render(createElement(Page)));
  adding.addAll(['anna', 'vera', 'boris'].map((id) => ({ id }) as UserSummary));
  await act(async () => useAppAlertStore.getState().queue[0]!.buttons[1]!.onPress!());
  const error = 'Не вышло\nНе добавлено: 1, лимит';
  expect(adding).toMatchObject({ addedIds: new Set(['boris']), error });
  await act(async () => adding.addOne({ id: 'anna' } as UserSummary));
  expect(adding.error).toMatch('3 пространства');
});

test('an invite link that its recipient refuses is reported as an error', async () => {
  signInNewUser();
  useConversationListStore.setState({ conversations: [chat({ participantId: 'eva' })] });
  vi.stubGlobal('fetch', async (url: string) => {
    const isMessage = url.endsWith('/messages');
    return Response.json({ message: 'PRIVACY_MESSAGES_RESTRICTED' }, { status: isMessage ? 403 : 404 });
  });
  await act(async () => createRoot().render(createElement(Page)));
  await act(async () => adding.addOne({ id: 'eva' } as UserSummary));
  expect(adding.restrictedUser?.id).toBe('eva');
  await act(async () => adding.sendLink());
  expect(adding.error).toBe('Пользователь ограничил круг лиц, которые могут ему писать');
});
