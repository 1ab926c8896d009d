import { expect, jest, test } from '@jest/globals';
import { requireNativeModule } from 'expo';
// biome-ignore lint/correctness/useReactNativePlatformComponents: the app only runs on Android phones
import { DeviceEventEmitter, PermissionsAndroid } from 'react-native';
import {
  setRoute,
  startCallAudioSession,
  stopCallAudioSession,
  subscribeRouteChanges,
} from '@/features/calls/call-audio';
import { captureCallMedia } from '@/features/calls/engine/call-capture';
import { openSession } from '@/features/calls/engine/call-session';
import { startRecorder } from '@/platform/audio-recorder';

/**
 * Behaves like `react-native-incall-manager` on a phone: it detects devices only when one is selected, and
 * searches for wireless ones once.
 */
const mockPhone = {
  hasCable: false,
  canFindWireless: true,
  hasWireless: false,
  devices: [] as string[],
  selected: '',
};
function mockDetectDevices(device: string) {
  const { hasCable, hasWireless } = mockPhone;
  const devices = ['SPEAKER_PHONE', 'EARPIECE', ...(hasWireless ? ['BLUETOOTH'] : [])];
  if (hasCable) devices.push('WIRED_HEADSET');
  Object.assign(mockPhone, { devices, selected: devices.includes(device) ? device : 'EARPIECE' });
  mockEmitDevices({
    availableAudioDeviceList: JSON.stringify(devices),
    selectedAudioDevice: mockPhone.selected,
  });
}
const mockEmitDevices = (names: object) => DeviceEventEmitter.emit('onAudioDeviceChanged', names);
const mockSelectDevice = (device: string) => {
  if (mockPhone.devices.includes(device)) mockDetectDevices(device);
};
jest.mock('react-native-incall-manager', () => ({
  start() {
    Object.assign(mockPhone, { devices: [], hasWireless: mockPhone.canFindWireless });
  },
  setForceSpeakerphoneOn(isOn: boolean | null) {
    if (isOn !== null) return mockSelectDevice(isOn ? 'SPEAKER_PHONE' : 'EARPIECE');
    mockDetectDevices('');
  },
  async chooseAudioRoute(device: string) {
    mockSelectDevice(device);
  },
  setSpeakerphoneOn() {},
  setKeepScreenOn() {},
  startProximitySensor() {},
  stopProximitySensor() {},
  turnScreenOn() {},
  stop() {},
}));

const audio = requireNativeModule<Record<string, () => Promise<unknown>>>('ExpoAudio');

test('a call uses its headset, and a recording does not switch it to the loudspeaker', async () => {
  const setMode = jest.spyOn(audio, 'setAudioModeAsync');
  audio.requestRecordingPermissionsAsync = async () => ({ granted: true });
  const record = () => startRecorder().catch(() => {}); // recording fails here
  startCallAudioSession('AUDIO');
  expect(mockPhone.selected).toBe('EARPIECE');
  setRoute('BLUETOOTH');
  expect(mockPhone.selected).toBe('BLUETOOTH');
  await record();
  expect(setMode).not.toHaveBeenCalled();
  stopCallAudioSession();
  await record();
  expect(setMode).toHaveBeenCalled();
});

test('plugging in or removing a wired headset during a call is reported', () => {
  startCallAudioSession('AUDIO');
  const reports: string[] = [];
  const stop = subscribeRouteChanges(({ available, selected }) => {
    reports.push(`${selected}${available.includes('WIRED_HEADSET') ? ' with cable' : ''}`);
  });
  setRoute('SPEAKER');
  const setHeadsetPlugged = (isPlugged: boolean) => {
    mockPhone.hasCable = isPlugged;
    DeviceEventEmitter.emit('WiredHeadset', { isPlugged });
  };
  setHeadsetPlugged(true);
  expect(reports.at(-1)).toBe('SPEAKER with cable');
  setRoute('WIRED_HEADSET');
  setHeadsetPlugged(false);
  expect(reports.at(-1)).toBe('EARPIECE');
  stop();
  stopCallAudioSession();
});

test('Bluetooth permission is requested before the app searches for wireless headsets', async () => {
  mockPhone.canFindWireless = false;
  const { BLUETOOTH_CONNECT } = PermissionsAndroid.PERMISSIONS;
  jest.spyOn(PermissionsAndroid, 'request').mockImplementation(async (permission) => {
    mockPhone.canFindWireless = permission === BLUETOOTH_CONNECT;
    return 'granted';
  });
  const permissions = {} as Awaited<ReturnType<typeof PermissionsAndroid.requestMultiple>>;
  jest.spyOn(PermissionsAndroid, 'requestMultiple').mockResolvedValue(permissions);
  const peer = { id: 'p', name: 'Соня', avatarUri: null };
  const call = { callId: '1', conversationId: 'c', peer, media: 'AUDIO', direction: 'outgoing' } as const;
  expect(await captureCallMedia(openSession(call))).toBe(false); // the microphone permission is refused
  expect(mockPhone.devices).toContain('BLUETOOTH');
  stopCallAudioSession();
});
