import { beforeEach, expect, test, vi } from 'vitest';
import type { PendingInvite } from '@/features/navigation/pending-invite';
import type { NotificationInteraction } from '@/platform/notification-types';

const push = vi.hoisted(() => vi.fn());
const openChatScreen = vi.hoisted(() => vi.fn(async () => {}));
const handleQuickReply = vi.hoisted(() => vi.fn(async () => {}));
const consumeInitialInteraction = vi.hoisted(() => vi.fn<() => Promise<NotificationInteraction | null>>());
vi.mock('expo-router', () => ({ router: { push } }));
vi.mock('expo-splash-screen', () => ({
  preventAutoHideAsync: async () => {},
  setOptions() {},
  hideAsync: async () => {},
}));
vi.mock('@/features/navigation/open-chat', () => ({ openChatScreen }));
vi.mock('@/tasks/quick-reply', () => ({
  handleQuickReply,
  pruneNotificationReplyClaims: async () => {},
  sendQuickReply: vi.fn(),
}));
vi.mock('@/platform/notifications', async (original) => ({
  ...(await original<object>()),
  consumeInitialInteraction,
}));

beforeEach(() => {
  vi.resetModules();
  vi.clearAllMocks();
});

const settle = () => new Promise((resolve) => setTimeout(resolve));

const INVITE: PendingInvite = { kind: 'space', token: 't' };
const tap = (fields: Partial<NotificationInteraction> = {}): NotificationInteraction => ({
  notificationId: 'n',
  action: null,
  text: null,
  data: { conversationId: 'from-push', messageId: 'm' },
  ...fields,
});
const REPLY = tap({ action: 'quick_reply', text: 'Да' });

test.each<[string, PendingInvite | null, NotificationInteraction | null, string | null]>([
  ['an invite takes precedence over everything else', INVITE, tap(), null],
  ['a notification takes precedence over a link', null, tap(), 'from-push'],
  ['a notification without a chat does not replace the link', null, tap({ data: {} }), 'from-link'],
  ['a link alone opens its chat', null, null, 'from-link'],
  ['a typed reply opens nothing', null, REPLY, null],
])('%s', async (_name, invite, interaction, chat) => {
  const { stashPendingInvite } = await import('@/features/navigation/pending-invite');
  const { stashPushOpen } = await import('@/features/navigation/push-open');
  const { startPushHandling } = await import('./push-handling');
  if (invite) stashPendingInvite(invite);
  stashPushOpen({ conversationId: 'from-link' });
  consumeInitialInteraction.mockResolvedValueOnce(interaction).mockResolvedValue(null);

  const stop = startPushHandling();
  await settle();

  expect(openChatScreen.mock.calls.map(([id]: unknown[]) => id)).toEqual(chat ? [chat] : []);
  expect(push.mock.calls.map(([{ pathname }]) => pathname)).toEqual(invite ? ['/space-invite'] : []);
  expect(handleQuickReply).toHaveBeenCalledTimes(interaction === REPLY ? 1 : 0);
  stop();
});

test('what arrives while no one is signed in opens once, after the next sign-in', async () => {
  const { redirectSystemPath } = await import('@/features/navigation/deep-links');
  const { stashPendingInvite } = await import('@/features/navigation/pending-invite');
  const { useMiniAppStore } = await import('@/store/mini-app-store');
  const { startPushHandling } = await import('./push-handling');
  consumeInitialInteraction.mockResolvedValue(null);
  const signInAndOut = async () => {
    startPushHandling()();
    await settle();
  };
  await signInAndOut();

  redirectSystemPath({ path: 'kestrup://chats/from-link', initial: false });
  await signInAndOut();
  expect(openChatScreen.mock.calls.map(([id]: unknown[]) => id)).toEqual(['from-link']);

  openChatScreen.mockClear();
  useMiniAppStore.setState({ activeId: 'app' });
  consumeInitialInteraction.mockResolvedValueOnce(tap());
  await signInAndOut();
  expect(openChatScreen.mock.calls.map(([id]: unknown[]) => id)).toEqual(['from-push']);
  expect(useMiniAppStore.getState().minimized).toBe(true); // it would cover the chat

  stashPendingInvite({ kind: 'group', token: 't' });
  await signInAndOut();
  await signInAndOut();
  expect(push.mock.calls).toEqual([[{ pathname: '/group-invite', params: { token: 't' } }]]);
});
