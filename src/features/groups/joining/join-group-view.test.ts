// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../../tests/helpers/page';
import { JoinGroupView } from './join-group-view';

vi.mock('react-native', () => import('react-native-web' as string));
vi.mock('react-native-safe-area-context', () => import('../../../../tests/helpers/safe-area'));
vi.mock('expo-router', () => ({ useRouter: () => ({}) }));
vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));
vi.mock('@/ui/avatar', () => ({ Avatar: () => null }));
vi.mock('@/ui/back-button', () => ({ useGoBack: () => () => {} }));
vi.mock('@/ui/theme/host-scheme', () => ({}));
vi.mock('@/ui/theme/wallpaper', () => ({ ChatWallpaper: () => null }));
vi.stubGlobal('fetch', async () => Response.json({ message: 'not open to you' }, { status: 403 }));

const { show } = openPage();

test("who is not in a channel's space is told why he cannot subscribe", async () => {
  show(createElement(JoinGroupView, { preview: { chatId: 'news', isChannel: '1' } }));
  await act(async () => document.querySelector<HTMLElement>('[role=button]')!.click());
  await vi.waitFor(() => expect(document.body.textContent).toContain('только участники пространства'));
});
