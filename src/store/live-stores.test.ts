import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { setDecoyMode } from '@/core/current-account';
import { setAppStateForTest } from '@/platform/app-state.node';
import { setOnlineForTest } from '@/platform/network.node';
import { emitChannelEvent, emitServerEvent } from '@/session/server-events';
import { botDraftKeyOf, useBotDraftStore } from './bot-draft-store';
import { useConnectionStore } from './connection-store';
import { usePresenceGapStore } from './presence-gap-store';
import { type PersonPresence, presenceOf, usePresenceStore } from './presence-store';
import { useTypingStore } from './typing-store';

beforeEach(() => {
  vi.useFakeTimers();
  setActiveAccountScope('anna');
});
afterEach(() => {
  setActiveAccountScope(null);
  vi.useRealTimers();
});

const getPresence = (person: PersonPresence) =>
  presenceOf(
    person,
    usePresenceStore.getState().statusByUserId[person.id],
    usePresenceGapStore.getState().since,
  );

test('a user is shown as typing until 6 seconds after the last notice', () => {
  const { setTyping } = useTypingStore.getState();
  const typing = () => useTypingStore.getState().typingByConversation.chat;
  setTyping('chat', 'a', true);
  setTyping('chat', 'b', true);
  vi.advanceTimersByTime(5000);
  setTyping('chat', 'a', true);
  vi.advanceTimersByTime(1000);
  expect(typing()).toEqual(['a']);
  vi.advanceTimersByTime(5000);
  expect(typing()).toEqual([]);
  const before = useTypingStore.getState();
  setTyping('chat', 'a', false);
  expect(useTypingStore.getState()).toBe(before);
});

test('a draft lasts until 30 seconds after its last text, or until its message arrives', () => {
  const { setDraft, finish } = useBotDraftStore.getState();
  const texts = () => useBotDraftStore.getState().draftsByConversation.chat?.map(({ text }) => text);
  const notice = { conversationId: 'chat', senderId: 'bot' };
  setDraft({ ...notice, draftId: '1', text: 'a' });
  setDraft({ ...notice, draftId: '2', text: 'b' });
  vi.advanceTimersByTime(20_000);
  setDraft({ ...notice, draftId: '1', text: 'a b' });
  vi.advanceTimersByTime(10_000);
  expect(texts()).toEqual(['a b']);
  setDraft({ ...notice, draftId: '1', text: '' });
  expect(texts()).toEqual([]);
  setDraft({ ...notice, draftId: '3', text: 'c' });
  setDraft({ ...notice, draftId: '4', text: 'd' });
  finish('chat', 'bot', 'message');
  expect(texts()).toEqual(['c']); // until the message itself is displayed
  vi.advanceTimersByTime(3000);
  expect(texts()).toEqual([]);
  expect(vi.getTimerCount()).toBe(0);
});

test('another message from a bot does not replace the draft that it is still writing', () => {
  const { setDraft, finish } = useBotDraftStore.getState();
  const notice = { conversationId: 'chat', senderId: 'bot', draftId: '1' };
  setDraft({ ...notice, text: 'a' });
  finish('chat', 'bot', 'aside');
  setDraft({ ...notice, text: 'a b' });
  expect(botDraftKeyOf('aside')).toBeUndefined();
  finish('chat', 'bot', 'whole');
  expect(botDraftKeyOf('whole')).toBe('bot:1');
  vi.runAllTimers();
});

test('users missing from a snapshot are offline', () => {
  const presence = usePresenceStore.getState();
  presence.markOnline('a');
  presence.markOnline('c');
  presence.markOffline('d', '2030-01-01T00:00:00.000Z');
  presence.setSnapshot(['a', 'b']);
  const { statusByUserId } = usePresenceStore.getState();
  expect(Object.entries(statusByUserId).map(([id, { isOnline }]) => [id, isOnline])).toEqual([
    ['a', true],
    ['c', false],
    ['d', false],
    ['b', true],
  ]);
  expect(statusByUserId.d?.lastSeenAt).toBe('2030-01-01T00:00:00.000Z');
  expect(getPresence({ id: 'c', isBot: true }).isOnline).toBe(true);
  presence.setSnapshot([]);
  expect(usePresenceStore.getState().statusByUserId.a?.isOnline).toBe(false);
  expect(getPresence({ id: 'x', isOnline: true }).isOnline).toBe(true);
});

test('the time when a user left unnoticed comes from a record fetched later', () => {
  const { markOnline, markOffline, setSnapshot } = usePresenceStore.getState();
  const before = new Date(Date.now() - 60_000).toISOString();
  markOnline('a');
  markOffline('b', before);
  vi.advanceTimersByTime(60_000);
  setSnapshot([]);
  const lastSeenOf = (id: string, lastSeenAt: string, isOnline = false) =>
    getPresence({ id, isOnline, lastSeenAt }).lastSeenAt;
  const leftAt = new Date().toISOString();
  expect(lastSeenOf('a', before)).toBe(null);
  expect(lastSeenOf('a', leftAt, true)).toBe(null);
  expect(lastSeenOf('a', leftAt)).toBe(leftAt);
  expect(lastSeenOf('b', leftAt)).toBe(leftAt);
  markOnline('a');
  const laterVisit = new Date(Date.now() + 30_000).toISOString();
  vi.advanceTimersByTime(60_000);
  setSnapshot(['a']);
  setSnapshot([]);
  expect(lastSeenOf('a', laterVisit)).toBe(null);
});

test('while disconnected, users were last seen when the connection was last alive, except during short breaks and in the background', () => {
  const person = { id: 'a' };
  const fetched = { id: 'x', isOnline: true, lastSeenAt: '2030-01-01T00:00:00.000Z' };
  emitServerEvent('presence.snapshot', { onlineUserIds: ['a'] });
  vi.advanceTimersByTime(60_000);
  emitChannelEvent('alive', undefined);
  const disconnectedAt = new Date().toISOString();
  vi.setSystemTime(Date.now() + 8 * 3_600_000); // asleep

  emitChannelEvent('interrupted', undefined);
  vi.advanceTimersByTime(29_000);
  expect([getPresence(person).isOnline, getPresence(fetched).isOnline]).toEqual([true, true]);
  setAppStateForTest('background');
  vi.advanceTimersByTime(60_000);
  setAppStateForTest('active');
  emitChannelEvent('interrupted', undefined); // another attempt to connect
  vi.advanceTimersByTime(29_000);
  expect(getPresence(person).isOnline).toBe(true);

  vi.advanceTimersByTime(1_000);
  expect(getPresence(person)).toMatchObject({ isOnline: false, lastSeenAt: disconnectedAt });
  expect(getPresence(fetched)).toMatchObject({ isOnline: false, lastSeenAt: fetched.lastSeenAt });
  expect(getPresence({ id: 'bot', isBot: true }).isOnline).toBe(true);
  emitServerEvent('presence.snapshot', { onlineUserIds: ['a'] });
  expect([getPresence(person).isOnline, getPresence(fetched).isOnline]).toEqual([true, true]);

  setOnlineForTest(false); // the channel notices it later
  vi.advanceTimersByTime(30_000);
  expect(getPresence(person).isOnline).toBe(false);
  emitChannelEvent('alive', undefined); // the device was wrong
  vi.advanceTimersByTime(30_000);
  expect(getPresence(person).isOnline).toBe(true);

  setOnlineForTest(false);
  vi.advanceTimersByTime(30_000);
  setOnlineForTest(true);
  expect(getPresence(person).isOnline).toBe(true);
});

test('decoy users go offline and return with the connection, like the real ones', () => {
  const decoyUser = { id: 'decoy', isOnline: true };
  setDecoyMode(true);
  emitChannelEvent('interrupted', undefined);
  vi.advanceTimersByTime(30_000);
  expect(getPresence(decoyUser).isOnline).toBe(false);
  emitServerEvent('presence.snapshot', { onlineUserIds: [] });
  expect(getPresence(decoyUser).isOnline).toBe(true);
  setDecoyMode(false);
});

test('the online flag follows the device’s network', () => {
  expect(useConnectionStore.getState().isOnline).toBe(true);
  setOnlineForTest(false);
  expect(useConnectionStore.getState().isOnline).toBe(false);
  setOnlineForTest(true);
});
