import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { expect, test, vi } from 'vitest';
import type { UserSummary } from '@/model/types/people';
import { ApiError } from '@/session/api-client';
import { useAppAlertStore } from '@/store/alert-store';
import { useAddMembers } from './use-add-members';

vi.mock('expo-router', () => ({ router: {} }));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

let adding!: ReturnType<typeof useAddMembers>;
function Page() {
  adding = useAddMembers({
    target: 'group',
    async add(userId) {
      if (userId === 'anna') throw new ApiError(403, { message: 'SPACE_LIMIT_REACHED_FOR_INVITEE' });
      if (userId === 'vera') throw new ApiError(403, { message: 'E2E_MEMBER_NOT_READY' });
    },
    getErrorText: () => 'Не вышло',
    getNotAddedText: (count, hasSpaceLimit) => `Не добавлено: ${count}${hasSpaceLimit ? ', лимит' : ''}`,
    createInviteText: async () => '',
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
