import { afterAll, beforeAll, expect, jest, test } from '@jest/globals';
import { act, cleanup, render, screen, userEvent, within } from '@testing-library/react-native/pure';
import { AppState, type AppStateStatus, DeviceEventEmitter, StyleSheet, Text } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { SafeAreaProvider, useSafeAreaInsets } from 'react-native-safe-area-context';
import { CALL_BAR_HEIGHT } from '@/features/calls/minimized-call';
import { LiveCallLayer } from '@/features/calls/screen/live-call-layer';
import { nativePushModule } from '@/session/native-push-module';
import { CallBarInset } from '@/shell/call-bar-inset';
import { useCallStore } from '@/store/call-store';
import { ModalWindow } from '@/ui/modal-window';
import { WINDOW_METRICS } from './platform/window-metrics';

jest.mock('@/session/native-push-module', () => ({
  nativePushModule: {
    addListener: () => ({ remove() {} }),
    setCallPictureInPicture: jest.fn(),
    isInPictureInPicture: jest.fn(() => false),
    exitPictureInPicture: jest.fn(),
  },
}));
jest.mock('react-native-webrtc', () => ({
  RTCView: jest.requireActual<{ View: unknown }>('react-native').View,
}));

const stream = { toURL: () => 'stream', getVideoTracks: () => [] } as unknown as MediaStream;
const addAppStateListener = jest.spyOn(AppState, 'addEventListener');
const emitAppState = (state: AppStateStatus) =>
  act(() => {
    for (const [, listener] of addAppStateListener.mock.calls) listener(state);
  });

const TopInset = ({ of }: { of: string }) => <Text>{`${of} at ${useSafeAreaInsets().top}`}</Text>;

beforeAll(async () => {
  // Leaves out the listeners of other modules, which would otherwise be called.
  addAppStateListener.mockClear();
  await render(
    <GestureHandlerRootView>
      <SafeAreaProvider initialMetrics={WINDOW_METRICS}>
        <CallBarInset>
          <TopInset of="screen" />
          <ModalWindow label="Окно" onRequestClose={() => {}}>
            <TopInset of="window" />
            <ModalWindow label="Сверху" onRequestClose={() => {}}>
              <Text>Ещё одно окно</Text>
            </ModalWindow>
          </ModalWindow>
        </CallBarInset>
        <LiveCallLayer />
      </SafeAreaProvider>
    </GestureHandlerRootView>,
  );
});
afterAll(cleanup);

test('a minimised video call floats above other screens, and fills the screen again after a switch to another app', async () => {
  const peer = { id: '1', name: 'Соня Климова', avatarUri: null };
  const call = { phase: 'active', peer, remoteVideoEnabled: true, remoteStream: stream } as const;
  await act(() => useCallStore.getState().set(call));
  expect(nativePushModule!.setCallPictureInPicture).toHaveBeenLastCalledWith(true, true, false);
  await userEvent.press(screen.getByLabelText('Свернуть звонок'));
  expect(nativePushModule!.setCallPictureInPicture).toHaveBeenLastCalledWith(false, true, false);
  screen.getByLabelText('Развернуть звонок');

  await emitAppState('background');
  await emitAppState('active');
  screen.getByLabelText('Свернуть звонок');
  expect(screen.queryByLabelText('Развернуть звонок')).toBeNull();
});

test('the back button closes the top layer: first the menu, then the full-screen call', async () => {
  const pressBack = () => act(() => DeviceEventEmitter.emit('hardwareBackPress'));
  await act(() => useCallStore.getState().set({ audioMenuOpen: true }));
  await pressBack();
  expect(screen.queryByLabelText('Закрыть меню')).toBeNull();
  screen.getByLabelText('Свернуть звонок');
  await pressBack();
  await userEvent.press(screen.getByLabelText('Развернуть звонок'));
});

test('screens and modals start below the bar of a call without video', async () => {
  const { set } = useCallStore.getState();
  const statusBarHeight = WINDOW_METRICS.insets.top;
  const barBottom = statusBarHeight + CALL_BAR_HEIGHT;
  screen.getByText(`screen at ${statusBarHeight}`);
  await act(() => set({ minimized: true, remoteVideoEnabled: false }));
  screen.getByText(`screen at ${barBottom}`);
  screen.getByText(`window at ${barBottom}`);
  const bar = within(screen.getByLabelText('Сверху')).getByLabelText('Вернуться к звонку').parent!;
  expect(StyleSheet.flatten(bar.props.style)).toMatchObject({
    height: barBottom,
    paddingTop: statusBarHeight,
  });
  await act(() => set({ minimized: false, remoteVideoEnabled: true }));
});

test('in picture-in-picture mode, only the video is displayed', async () => {
  jest.mocked(nativePushModule!.isInPictureInPicture!).mockReturnValue(true);
  await emitAppState('inactive');
  expect(screen.queryByText('Соня Климова')).toBeNull();
  expect(screen.queryByLabelText('Завершить')).toBeNull();
  await act(() => useCallStore.getState().set({ phase: 'ended', endReason: 'HANGUP' }));
  expect(nativePushModule!.exitPictureInPicture).toHaveBeenCalled();
});
