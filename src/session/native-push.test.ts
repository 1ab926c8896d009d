import { expect, test, vi } from 'vitest';
import { createNativePush } from './native-push';
import type { NativePushModule } from './native-push-module-type';

function createPush(operations: Record<string, unknown>) {
  const remove = vi.fn();
  const module = { addListener: vi.fn(() => ({ remove })), ...operations } as unknown as NativePushModule;
  return { push: createNativePush(module), remove };
}

test('without the module, every call returns a harmless default', async () => {
  const push = createNativePush(null);
  expect([push.setAppForeground(true), push.isScreenOn(), push.shouldVibrateForIncomingCall()]).toEqual([
    true,
    true,
    true,
  ]);
  expect(push.consumePendingReplies()).toEqual([]);
  expect(push.watchCallAudioRoutes(() => {})).toBeNull();
  expect(push.isNotificationSettingsAvailable).toBe(false);
  await expect(push.importCallRingtone('file:a', null)).rejects.toMatchObject({ code: 'UNREADABLE' });
});

test('an older module is still notified of picture-in-picture', () => {
  const setCallPictureInPicture = vi.fn((...values: unknown[]) => {
    if (values.length > 2) throw new Error('too many arguments');
  });
  createPush({ setCallPictureInPicture }).push.setCallPictureInPicture(true, false);
  expect(setCallPictureInPicture.mock.lastCall).toEqual([true, false]);
});

test('a watch that fails to start leaves no listener behind', () => {
  const { push, remove } = createPush({
    startCallAudioRouteWatch: () => false,
    getCallAudioRoutes: () => ({}),
  });
  expect(push.watchCallAudioRoutes(() => {})).toBeNull();
  expect(remove).toHaveBeenCalledOnce();
});

test('values are converted to the formats of the native module', async () => {
  const presentLocal = vi.fn();
  const presentIncomingCall = vi.fn(() => true);
  const revealMessage = () => Promise.reject(new Error('broken'));
  const { push } = createPush({ presentLocal, presentIncomingCall, revealMessage });
  await push.presentLocalMessage({ title: 'a', sentAt: 5, avatarUrl: null, groupTitle: undefined });
  expect(presentLocal).toHaveBeenCalledWith({ title: 'a', sentAt: '5' });
  const call = { callId: '1', conversationId: '2', callerId: '3', callerName: 'x', media: 'AUDIO' as const };
  expect(push.presentIncomingCall({ ...call, callerAvatarUrl: null, expiresAt: 0 })).toBe(true);
  expect(presentIncomingCall).toHaveBeenCalledWith({
    ...call,
    callerAvatarUrl: '',
    expiresAt: '1970-01-01T00:00:00.000Z',
  });
  expect(await push.revealMessage('c', 'm', null, {})).toBe(false);
});
