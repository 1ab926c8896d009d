// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { useWidePaneStore } from '@/store/layout-store';
import { openPage } from '../../../../tests/helpers/page';
import { JoinGroupView } from './join-group-view';
import { useJoiningStore } from './open-groups';

vi.mock('react-native-safe-area-context', () => import('../../../../tests/helpers/safe-area'));
vi.mock('expo-router', () => ({ useRouter: () => ({}) }));
vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));
vi.mock('@/ui/avatar', () => ({ Avatar: () => null }));
vi.mock('@/ui/back-button', () => ({
  BackButton: () => null,
  useGoBack: () => {},
  useReplaceScreen: () => {},
}));
vi.mock('@/ui/theme/platform-theme', () => ({}));
vi.mock('@/ui/theme/wallpaper', () => ({ ChatWallpaper: () => null }));

const { show } = openPage();
const join = () => act(async () => document.querySelector<HTMLElement>('[role=button]')!.click());

test('a user who is not admitted to a channel sees the reason', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ message: 'not open to you' }, { status: 403 }));
  show(createElement(JoinGroupView, { preview: { chatId: 'news', isChannel: '1' } }));
  await join();
  await vi.waitFor(() => expect(document.body.textContent).toContain('Канал закрыт или'));
});

test('a user who opens another chat while joining stays there', async () => {
  const response = Promise.withResolvers<Response>();
  vi.stubGlobal('fetch', () => response.promise);
  const pane = useWidePaneStore.getState();
  pane.openJoinPreview({ chatId: 'club' });
  show(createElement(JoinGroupView, { preview: { chatId: 'club' }, embedded: true }));
  await join();
  pane.select('another');
  await act(async () => response.resolve(Response.json({ status: 'joined' })));
  await vi.waitFor(() => expect(useJoiningStore.getState().joinedGroupIds).toEqual(['club']));
  expect(useWidePaneStore.getState().chatId).toBe('another');
});
