// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { setOnlineForTest } from '@/platform/network.node';
import { openPage } from '../../../../tests/helpers/page';
import { ProfileLinkCard } from './profile-link-card';

vi.mock('@/ui/avatar', () => ({ Avatar: () => null }));
vi.mock('@/ui/theme/platform-theme', () => ({}));

const { show } = openPage();

test('a card that could not be loaded offline appears once back online', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')));
  const actions = { onPress() {}, onWrite() {}, onOpenChannel() {} };
  show(createElement(ProfileLinkCard, { username: 'igor', own: false, ...actions }));
  await act(() => vi.advanceTimersByTimeAsync(20_000));
  expect(document.body.querySelector('[role=progressbar]')).toBeNull();

  const user = { id: 'p', displayName: 'Игорь', username: 'igor', email: '', avatar: null, isOnline: false };
  vi.stubGlobal('fetch', async () => Response.json({ user }));
  await act(async () => {
    setOnlineForTest(true);
    await vi.advanceTimersByTimeAsync(0);
  });
  expect(document.body.textContent).toContain('Игорь');
});
