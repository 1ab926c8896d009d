import { setTimeout as sleep } from 'node:timers/promises';
import { expect, jest, test } from '@jest/globals';
import { render, waitFor } from '@testing-library/react-native/pure';
import { QrCamera } from '@/platform/qr-camera';

const mockCamera = {
  status: 'undetermined',
  getMethod: async () => ({ status: mockCamera.status, granted: false }),
  requestMethod: jest.fn(async () => {
    mockCamera.status = 'denied';
    return mockCamera.getMethod();
  }),
};
jest.mock('expo-camera', () => {
  const { createPermissionHook } = jest.requireActual<typeof import('expo')>('expo');
  return { useCameraPermissions: () => createPermissionHook(mockCamera as never)() };
});

test('a user who refuses camera access is not asked again immediately', async () => {
  await render(<QrCamera onAccessChange={() => {}} onRead={() => {}} />);
  await waitFor(() => expect(mockCamera.requestMethod).toHaveBeenCalled());
  await sleep(100);
  expect(mockCamera.requestMethod).toHaveBeenCalledTimes(1);
});
