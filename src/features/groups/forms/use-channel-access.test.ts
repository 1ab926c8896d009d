// @vitest-environment jsdom
import { act, createElement, useEffect } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../../tests/helpers/page';
import { useChannelAccess } from './use-channel-access';

const channel = (joinRequestsEnabled: boolean, more = {}) => ({
  ...{ id: 'channel', isOpen: true, joinRequestsEnabled },
  ...more,
});
const api = vi.hoisted(() => ({ getConversation: vi.fn(), changeGroup: vi.fn() }));
vi.mock('@/api/conversations-api', () => api);
vi.mock('@/api/group-invites-api', () => ({
  getGroupInviteLink: async () => ({ token: 'token' }),
  buildGroupInviteLinkUrl: (token: string) => `invitation ${token}`,
}));
vi.mock('@/store/conversation-list-store', () => ({
  useConversationListStore: { getState: () => ({ syncFromServer: async () => {} }) },
}));
vi.mock('./use-channel-username-check', () => ({ useChannelUsernameCheck: () => null }));
const page = vi.hoisted(() => ({ onFocus: new Set<() => void>() }));
vi.mock('expo-router', () => ({
  useLocalSearchParams: () => ({ chatId: 'channel' }),
  useFocusEffect(run: () => void) {
    useEffect(() => {
      page.onFocus.add(run);
      run();
      return () => void page.onFocus.delete(run);
    }, [run]);
  },
}));

const { show } = openPage();
let access: ReturnType<typeof useChannelAccess>;

function Requests() {
  access = useChannelAccess();
  return access.channel?.joinRequestsEnabled ? 'on' : 'off';
}

test('a switch that was just changed is not reverted by an older response', async () => {
  const before = Promise.withResolvers<object>();
  api.getConversation.mockResolvedValueOnce(channel(false)).mockReturnValueOnce(before.promise);
  api.getConversation.mockResolvedValue(channel(true));
  api.changeGroup.mockResolvedValue(channel(true));
  await act(async () => show(createElement(Requests)));
  act(() => {
    for (const run of page.onFocus) run();
  });
  await act(async () => access.change({ joinRequestsEnabled: true }));
  expect(document.body.textContent).toBe('on');
  await act(async () => before.resolve(channel(false)));
  expect(document.body.textContent).toBe('on');
});

test.each([
  ['public', { isOpen: true }, '/@news'],
  ['public in a space', { isOpen: true, spaceId: 'studio' }, '/@news'],
  ['private', { isOpen: false }, 'invitation token'],
])('only the link of a private channel also admits to its space: %s', async (_, more, link) => {
  api.getConversation.mockResolvedValue(channel(false, { channelUsername: 'news', ...more }));
  await act(async () => show(createElement(Requests)));
  expect(access.link).toContain(link);
});
