import { expect, jest, test } from '@jest/globals';
import { requireNativeModule } from 'expo';
// biome-ignore lint/correctness/useReactNativePlatformComponents: the phones are Android's
import { PermissionsAndroid } from 'react-native';
import { setRoute, startCallAudioSession, stopCallAudioSession } from '@/features/calls/call-audio';
import { startRecorder } from '@/platform/audio-recorder';
import { capture } from '@/platform/webrtc';

/** As the package does on a phone: it knows no device until it is told to follow the usual way. */
const mockPhone = { devices: [] as string[], chosen: '' };
const mockChoose = (device: string) => {
  if (mockPhone.devices.includes(device)) mockPhone.chosen = device;
};
jest.mock('react-native-incall-manager', () => ({
  start() {
    mockPhone.devices = [];
  },
  setForceSpeakerphoneOn(isOn: boolean | null) {
    if (isOn !== null) return mockChoose(isOn ? 'SPEAKER_PHONE' : 'EARPIECE');
    mockPhone.devices = ['SPEAKER_PHONE', 'EARPIECE', 'BLUETOOTH'];
  },
  async chooseAudioRoute(device: string) {
    mockChoose(device);
  },
  setSpeakerphoneOn() {},
  setKeepScreenOn() {},
  startProximitySensor() {},
  stopProximitySensor() {},
  turnScreenOn() {},
  stop() {},
}));

const audio = requireNativeModule<Record<string, () => Promise<unknown>>>('ExpoAudio');

test('a call reaches its headset, and no recording throws it onto the loudspeaker', async () => {
  const setMode = jest.spyOn(audio, 'setAudioModeAsync');
  audio.requestRecordingPermissionsAsync = async () => ({ granted: true });
  const record = () => startRecorder().catch(() => {}); // this phone records nothing
  startCallAudioSession('AUDIO');
  expect(mockPhone.chosen).toBe('EARPIECE');
  setRoute('BLUETOOTH');
  expect(mockPhone.chosen).toBe('BLUETOOTH');
  await record();
  expect(setMode).not.toHaveBeenCalled();
  stopCallAudioSession();
  await record();
  expect(setMode).toHaveBeenCalled();
});

test('whoever calls is asked for his wireless headsets, too', async () => {
  const ask = jest.spyOn(PermissionsAndroid, 'requestMultiple');
  ask.mockResolvedValue({} as Awaited<ReturnType<typeof PermissionsAndroid.requestMultiple>>);
  expect(await capture({ audio: true })).toEqual({ refused: 'microphone' });
  const { RECORD_AUDIO, BLUETOOTH_CONNECT } = PermissionsAndroid.PERMISSIONS;
  expect(ask).toHaveBeenCalledWith([RECORD_AUDIO, BLUETOOTH_CONNECT]);
});
