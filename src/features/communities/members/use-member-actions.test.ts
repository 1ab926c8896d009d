// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { useMediaToastStore } from '@/store/media-toast-store';
import { openPage } from '../../../../tests/helpers/page';
import type { Community, Member } from './community';
import { useMemberActions } from './use-member-actions';

vi.mock('@/features/navigation/open-chat', () => ({}));

const { show } = openPage();

const community = {
  remove: () => Promise.reject(new Error('device offline')),
  getErrorText: () => 'Нет соединения',
} as unknown as Community<Member, string>;
let actions: ReturnType<typeof useMemberActions>;
function Members() {
  actions = useMemberActions(community);
  return null;
}

test('the reason a member could not be removed is also shown as a toast', async () => {
  show(createElement(Members));
  await act(() => actions.remove('igor'));
  expect(actions.error).toBe('Нет соединения');
  expect(useMediaToastStore.getState().message).toBe('Нет соединения');
});
