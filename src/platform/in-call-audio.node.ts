import { createListeners } from '@/tools/listeners';
import type { AudioDeviceNames, Headset } from './in-call-audio-types';

const proximityListeners = createListeners<[isNear: boolean]>();
const deviceListeners = createListeners<[names: AudioDeviceNames]>();

/** The state of the phone in a test. */
export const phoneState = {
  isInCall: false,
  speaker: null as boolean | null,
  headset: null as string | null,
  isProximitySensorOn: false,
  screenStaysOn: false,
  isScreenDark: false,
};

/** For tests: simulates the proximity sensor. */
export const holdToEarForTest = proximityListeners.emit;

/** For tests: simulates connecting and disconnecting headsets. */
export const changeAudioDevicesForTest = deviceListeners.emit;

export async function requestBluetoothPermission(): Promise<void> {}

export function startInCallAudio(_media?: 'audio' | 'video') {
  phoneState.isInCall = true;
}

export function stopInCallAudio() {
  Object.assign(phoneState, {
    isInCall: false,
    speaker: null,
    headset: null,
    isProximitySensorOn: false,
    screenStaysOn: false,
    isScreenDark: false,
  });
}

export function forceSpeaker(isOn: boolean) {
  Object.assign(phoneState, { speaker: isOn, headset: null });
}

export function chooseHeadset(name: Headset) {
  Object.assign(phoneState, { speaker: false, headset: name });
}

export const onAudioDevicesChange = deviceListeners.on;

export function keepScreenOn(isOn: boolean) {
  phoneState.screenStaysOn = isOn;
}

export function setProximitySensorEnabled(isOn: boolean) {
  phoneState.isProximitySensorOn = isOn;
  if (!isOn) darkenScreen(false);
}

export function darkenScreen(isDark: boolean) {
  phoneState.isScreenDark = isDark;
}

export const onProximityChange = proximityListeners.on;
