import { expect, jest, test } from '@jest/globals';
import { waitFor } from '@testing-library/react-native/pure';
// biome-ignore lint/correctness/useReactNativePlatformComponents: the app only runs on Android phones
import { AppState, PermissionsAndroid } from 'react-native';
import { hideOngoingCall, onOngoingCallPress, showOngoingCall } from '@/platform/ongoing-call';

type Hear = (event: { type: number; detail: { notification: { id: string } } }) => Promise<void>;

const mockNews: string[] = [];
let mockHear: Hear | undefined;
let mockService: (() => Promise<void>) | undefined;
/** The phone runs one foreground service, and shows later notifications in its place. */
let mockShownId: string | null = null;
jest.mock('react-native-notify-kit', () => ({
  EventType: { PRESS: 1 },
  AndroidImportance: { LOW: 2 },
  default: {
    onForegroundEvent() {},
    onBackgroundEvent(hear: Hear) {
      mockHear = hear;
    },
    createChannel: async () => {},
    registerForegroundService(service: () => Promise<void>) {
      mockService = service;
    },
    async displayNotification({ id, title }: { id: string; title: string }) {
      mockNews.push(`${id === mockShownId ? 'changed' : 'begun'}: ${title}`);
      if (id !== mockShownId) void mockService!().then(() => mockNews.push('over'));
      mockShownId = id;
    },
    stopForegroundService: async () => void mockNews.push('stopped'),
  },
}));

function turnTo(state: 'active' | 'background') {
  AppState.currentState = state;
  const listeners = jest.mocked(AppState.addEventListener).mock.calls;
  for (const [, listener] of listeners) listener(state);
}

test('a call keeps its microphone in the background through a single foreground service, which ends with the call', async () => {
  const mayRecord = jest.spyOn(PermissionsAndroid, 'check').mockResolvedValue(false);
  turnTo('active');
  showOngoingCall('Соня', false);
  await waitFor(() => expect(mayRecord).toHaveBeenCalled());
  mayRecord.mockResolvedValue(true);
  turnTo('background');
  showOngoingCall('Соня', false);
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(mockNews).toEqual([]); // the system would kill the app

  turnTo('active');
  showOngoingCall('Соня Климова', false);
  await waitFor(() => expect(mockNews).toEqual(['begun: Соня Климова', 'changed: Соня Климова']));
  const pressed = jest.fn();
  onOngoingCallPress(pressed);
  await mockHear!({ type: 1, detail: { notification: { id: mockShownId! } } });
  expect(pressed).toHaveBeenCalledTimes(1);

  hideOngoingCall();
  hideOngoingCall();
  await waitFor(() => expect(mockNews.slice(2).sort()).toEqual(['over', 'stopped']));
});
