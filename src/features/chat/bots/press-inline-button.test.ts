import { expect, test, vi } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { settings } from '@/settings';
import { useAppAlertStore } from '@/store/alert-store';
import type { ChatView } from '../chat-view';
import { handleInlineButtonPress } from './press-inline-button';

const { push } = vi.hoisted(() => ({ push: vi.fn() }));
vi.mock('expo-router', () => ({ router: { push } }));
vi.mock('react-native', () => ({}));

const press = (url: string) =>
  handleInlineButtonPress(
    {} as ChatView,
    { messageId: 'm' } as MessageRow,
    { kind: 'url', text: '', url },
    0,
  );

test('a button opens pages of the app immediately; for other links, it shows the real host and asks first', async () => {
  await press(`${settings.shortLinkSite}/@igor`);
  await press('kestrup://miniapp/shop');
  expect(push.mock.calls).toEqual([['/profile/u/igor'], ['/miniapp/shop']]);
  expect(useAppAlertStore.getState().queue).toEqual([]);
  await press('https://a.example@b.example');
  expect(useAppAlertStore.getState().queue).toMatchObject([{ message: 'https://b.example' }]);
});
