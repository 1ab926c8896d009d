// @vitest-environment jsdom
import { act, createElement, useEffect } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../../tests/helpers/page';
import { useChannelAccess } from './use-channel-access';

const channel = (joinRequestsEnabled: boolean, overrides = {}) => ({
  id: 'channel',
  isOpen: true,
  joinRequestsEnabled,
  ...overrides,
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
const page = vi.hoisted(() => ({ focusCallbacks: new Set<() => void>() }));
vi.mock('expo-router', () => ({
  useLocalSearchParams: () => ({ chatId: 'channel' }),
  useFocusEffect(run: () => void) {
    useEffect(() => {
      page.focusCallbacks.add(run);
      run();
      return () => void page.focusCallbacks.delete(run);
    }, [run]);
  },
}));

const { show } = openPage();
let access: ReturnType<typeof useChannelAccess>;

function JoinRequestsSwitch() {
  access = useChannelAccess();
  return access.channel?.joinRequestsEnabled ? 'on' : 'off';
}

test('a switch that was just changed is not reverted by an older response', async () => {
  const staleResponse = Promise.withResolvers<object>();
  api.getConversation.mockResolvedValueOnce(channel(false)).mockReturnValueOnce(staleResponse.promise);
  api.getConversation.mockResolvedValue(channel(true));
  api.changeGroup.mockResolvedValue(channel(true));
  await act(async () => show(createElement(JoinRequestsSwitch)));
  act(() => {
    for (const run of page.focusCallbacks) run();
  });
  await act(async () => access.change({ joinRequestsEnabled: true }));
  expect(document.body.textContent).toBe('on');
  await act(async () => staleResponse.resolve(channel(false)));
  expect(document.body.textContent).toBe('on');
});

test.each([
  ['public', '/@news', { isOpen: true }],
  ['public space', '/@news', { isOpen: true, spaceId: 'studio' }],
  ['private', 'invitation token', { isOpen: false }],
])('the link of a %s channel contains %j', async (_, link, overrides) => {
  api.getConversation.mockResolvedValue(channel(false, { channelUsername: 'news', ...overrides }));
  await act(async () => show(createElement(JoinRequestsSwitch)));
  expect(access.link).toContain(link);
});
