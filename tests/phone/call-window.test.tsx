import { expect, jest, test } from '@jest/globals';
import { act, render, screen, userEvent } from '@testing-library/react-native/pure';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { LiveCallLayer } from '@/features/calls/screen/live-call-layer';
import { useCallStore } from '@/store/call-store';
import { WINDOW_METRICS } from './platform/window-metrics';

jest.mock('react-native-webrtc', () => ({
  RTCView: jest.requireActual<{ View: unknown }>('react-native').View,
}));

test('a call is displayed above open sheets, which are separate windows', async () => {
  await render(
    <SafeAreaProvider initialMetrics={WINDOW_METRICS}>
      <LiveCallLayer />
    </SafeAreaProvider>,
  );
  const peer = { id: '1', name: 'Соня Климова', avatarUri: null };
  await act(() => useCallStore.getState().set({ phase: 'active', peer }));
  expect(JSON.stringify(screen.toJSON())).toContain('"type":"Modal"');
  await userEvent.press(screen.getByLabelText('Свернуть звонок'));
  expect(screen.queryByLabelText('Свернуть звонок')).toBeNull();
});
