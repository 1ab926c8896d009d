import { expect, jest, test } from '@jest/globals';
import { waitFor } from '@testing-library/react-native/pure';
// biome-ignore lint/correctness/useReactNativePlatformComponents: the app only runs on Android phones
import { AppState, PermissionsAndroid } from 'react-native';
import { hideOngoingCall, onOngoingCallPress, showOngoingCall } from '@/platform/ongoing-call';

type EventHandler = (event: { type: number; detail: { notification: { id: string } } }) => Promise<void>;

const mockLog: string[] = [];
let mockEventHandler: EventHandler | undefined;
let mockService: (() => Promise<void>) | undefined;
/** The ID of the foreground service's notification. A phone only runs one such service at a time. */
let mockShownId: string | null = null;
jest.mock('react-native-notify-kit', () => ({
  EventType: { PRESS: 1 },
  AndroidImportance: { LOW: 2 },
  default: {
    onForegroundEvent() {},
    onBackgroundEvent(handler: EventHandler) {
      mockEventHandler = handler;
    },
    createChannel: async () => {},
    registerForegroundService(service: () => Promise<void>) {
      mockService = service;
    },
    async displayNotification({ id, title }: { id: string; title: string }) {
      mockLog.push(`${id === mockShownId ? 'updated' : 'started'}: ${title}`);
      if (id !== mockShownId) void mockService!().then(() => mockLog.push('service finished'));
      mockShownId = id;
    },
    stopForegroundService: async () => void mockLog.push('stopped'),
  },
}));

function setAppState(state: 'active' | 'background') {
  AppState.currentState = state;
  const listeners = jest.mocked(AppState.addEventListener).mock.calls;
  for (const [, listener] of listeners) listener(state);
}

test('a single foreground service lets a call use the microphone in the background, and ends with the call', async () => {
  const checkPermission = jest.spyOn(PermissionsAndroid, 'check').mockResolvedValue(false);
  setAppState('active');
  showOngoingCall('Соня', false);
  await waitFor(() => expect(checkPermission).toHaveBeenCalled());
  checkPermission.mockResolvedValue(true);
  setAppState('background');
  showOngoingCall('Соня', false);
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(mockLog).toEqual([]); // the system would kill an app that starts the service now

  setAppState('active');
  showOngoingCall('Соня Климова', false);
  await waitFor(() => expect(mockLog).toEqual(['started: Соня Климова', 'updated: Соня Климова']));
  const onPress = jest.fn();
  onOngoingCallPress(onPress);
  await mockEventHandler!({ type: 1, detail: { notification: { id: mockShownId! } } });
  expect(onPress).toHaveBeenCalledTimes(1);

  hideOngoingCall();
  hideOngoingCall();
  await waitFor(() => expect(mockLog.slice(2).sort()).toEqual(['service finished', 'stopped']));
});
