// @vitest-environment jsdom
import { act, createElement, useEffect } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../../tests/helpers/page';
import { useChannelAccess } from './use-channel-access';

const channel = (joinRequestsEnabled: boolean) => ({ id: 'channel', isOpen: true, joinRequestsEnabled });
const api = vi.hoisted(() => ({ getConversation: vi.fn(), changeGroup: vi.fn() }));
vi.mock('@/api/conversations-api', () => api);
vi.mock('@/store/conversation-list-store', () => ({
  useConversationListStore: { getState: () => ({ syncFromServer: async () => {} }) },
}));
vi.mock('./use-channel-username-check', () => ({ useChannelUsernameCheck: () => null }));
const page = vi.hoisted(() => ({ comeBack: () => {} }));
vi.mock('expo-router', () => ({
  useLocalSearchParams: () => ({ chatId: 'channel' }),
  useFocusEffect(run: () => void) {
    page.comeBack = run;
    useEffect(run, [run]);
  },
}));

const { show } = openPage();
let access: ReturnType<typeof useChannelAccess>;

function Requests() {
  access = useChannelAccess();
  return access.channel?.joinRequestsEnabled ? 'on' : 'off';
}

test('a switch that was just turned is not turned back by an answer from before', async () => {
  const before = Promise.withResolvers<object>();
  api.getConversation.mockResolvedValueOnce(channel(false)).mockReturnValueOnce(before.promise);
  api.getConversation.mockResolvedValue(channel(true));
  api.changeGroup.mockResolvedValue(channel(true));
  await act(async () => show(createElement(Requests)));
  act(() => page.comeBack());
  await act(async () => access.change({ joinRequestsEnabled: true }));
  expect(document.body.textContent).toBe('on');
  await act(async () => before.resolve(channel(false)));
  expect(document.body.textContent).toBe('on');
});
