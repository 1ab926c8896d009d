import { beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useMediaToastStore } from '@/store/media-toast-store';
import type { ChatView } from '../chat-view';
import { applyMute, applyNotificationSchedule } from './mute';

const NIGHTS = { dndDays: 127, dndFromMinutes: 1320, dndToMinutes: 420, dndTimezone: 'UTC' };
const refuse = () => Promise.reject(new Error('refused'));

const openChat = (detail: object) =>
  ({ chatId: 'chat', store: createStore(() => ({ detail, errorLine: null })) }) as unknown as ChatView;

beforeEach(() => useMediaToastStore.setState({ message: null }));

test('muting takes effect immediately, and a toast confirms it once saved', async () => {
  const view = openChat({ muted: false, mutedUntil: null });
  const setMuted = vi.fn(async () => {});
  useConversationListStore.setState({ setMuted });
  const muting = applyMute(view, true, '2027-01-01T00:00:00Z');
  expect(view.store.getState().detail).toMatchObject({ muted: true, mutedUntil: '2027-01-01T00:00:00Z' });
  expect(useMediaToastStore.getState().message).toBeNull();
  await muting;
  expect(setMuted).toHaveBeenCalledWith('chat', true, '2027-01-01T00:00:00Z');
  expect(useMediaToastStore.getState().message).toBe('Уведомления выключены');
});

test.each([
  ['mute', (view: ChatView) => applyMute(view, false, null)],
  ['schedule', (view: ChatView) => applyNotificationSchedule(view, { ...NIGHTS, dndDays: 31 })],
])('a rejected %s is reverted and reported', async (_, change) => {
  useConversationListStore.setState({ setMuted: refuse, setNotificationSchedule: refuse });
  const detail = { muted: true, mutedUntil: '2027-01-01T00:00:00Z', ...NIGHTS };
  const view = openChat(detail);
  await change(view);
  expect(view.store.getState()).toMatchObject({ detail, errorLine: expect.any(String) });
  expect(useMediaToastStore.getState().message).toBeNull();
});

test('a rejected change does not revert a newer one', async () => {
  const view = openChat({ muted: false, mutedUntil: null });
  let refuseFirst = () => {};
  const firstRequest = new Promise<void>((_, reject) => {
    refuseFirst = () => reject(new Error('refused'));
  });
  useConversationListStore.setState({ setMuted: () => firstRequest });
  const firstChange = applyMute(view, true, '2027-01-01T00:00:00Z');
  useConversationListStore.setState({ setMuted: async () => {} });
  await applyMute(view, true, null);
  refuseFirst();
  await firstChange;
  expect(view.store.getState().detail).toMatchObject({ muted: true, mutedUntil: null });
});

test('a rejected change does not come back when a newer one is rejected too', async () => {
  const detail = { muted: false, mutedUntil: null };
  const view = openChat(detail);
  useConversationListStore.setState({ setMuted: refuse });
  await Promise.all([applyMute(view, true, '2027-01-01T00:00:00Z'), applyMute(view, true, null)]);
  expect(view.store.getState().detail).toMatchObject(detail);
});
