import { expect, test, vi } from 'vitest';
import { deleteLocalConversation, upsertLocalConversation } from '@/storage/conversations';
import { chat, signInNewUser } from '@/storage/test-fixtures';
import { useAppAlertStore } from '@/store/alert-store';
import { confirmOpenExternalLink, openChannel } from './open-link';

const openScreen = vi.hoisted(() => vi.fn());
vi.mock('expo-router', () => ({ router: { push: openScreen } }));
vi.mock('@/features/navigation/open-chat', () => ({ openChatScreen: openScreen }));
vi.mock('@/platform/links', () => ({ openUrl: async () => {} }));

test('links in a chat open without confirmation only after the user has ticked the checkbox', () => {
  const getAlerts = () => useAppAlertStore.getState().queue;
  const openAndConfirm = ({ always }: { always: boolean }) => {
    confirmOpenExternalLink('https://a.example', 'chat');
    getAlerts().at(-1)!.buttons[1]!.onPress!(undefined, always);
  };
  openAndConfirm({ always: false });
  openAndConfirm({ always: true });
  confirmOpenExternalLink('https://a.example', 'chat');
  expect(getAlerts()).toHaveLength(2);
});

test.each([
  ['https://bank.example@evil.example/a', 'https://evil.example/a'],
  ['https://evil.example\\.bank.example', 'https://evil.example/.bank.example'],
  ['https://Пример.рф/а?б', 'https://Пример.рф/а?б'],
])('the confirmation for %s names the actual site', (link, displayedUrl) => {
  confirmOpenExternalLink(link);
  expect(useAppAlertStore.getState().queue.at(-1)!.message).toMatch(`${displayedUrl}\n`);
});

test('a channel link opens the channel for its members, and its profile for users who have left', async () => {
  signInNewUser();
  await upsertLocalConversation(chat({ conversationId: 'channel' }));
  await openChannel('bridges', 'channel');
  await deleteLocalConversation('channel');
  await openChannel('bridges', 'channel');
  expect(openScreen.mock.calls).toEqual([['channel'], ['/profile/u/bridges']]);
});
