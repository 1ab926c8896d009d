// @vitest-environment jsdom
import { act, createElement, useEffect } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../tests/helpers/page';
import { useDevices } from './use-devices';

const api = vi.hoisted(() => ({
  listDeviceSessions: vi.fn(),
  getThisDeviceId: async () => 'this',
  revokeDeviceSession: async () => {},
}));
vi.mock('@/api/auth-service', () => api);
vi.mock('@/crypto/account-key', () => ({ serviceAccountKeyRequest: async () => {} }));
vi.mock('expo-router', () => ({ useFocusEffect: (run: () => void) => useEffect(run, [run]) }));

const { show } = openPage();
let devices: ReturnType<typeof useDevices>;

function OtherDevices() {
  devices = useDevices();
  return devices.others.map(({ id }) => id).join();
}

const sessions = (...ids: string[]) => ids.map((id) => ({ id }));

test('a signed-out device does not reappear with an older response', async () => {
  const outdated = Promise.withResolvers<object[]>();
  api.listDeviceSessions
    .mockResolvedValueOnce(sessions('this', 'phone'))
    .mockReturnValueOnce(outdated.promise)
    .mockResolvedValue(sessions('this'));
  await act(async () => show(createElement(OtherDevices)));
  expect(document.body.textContent).toBe('phone');
  await act(async () => void devices.reload());
  await act(() => devices.revoke('phone'));
  await act(async () => outdated.resolve(sessions('this', 'phone')));
  expect(document.body.textContent).toBe('');
});
