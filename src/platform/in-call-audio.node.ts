import { createListeners } from '@/tools/listeners';
import type { AudioDeviceNames, Headset } from './in-call-audio-types';

const proximityListeners = createListeners<[isNear: boolean]>();
const deviceListeners = createListeners<[names: AudioDeviceNames]>();

/** The state of the phone in a test. */
export const earpiece = {
  isInCall: false,
  speaker: null as boolean | null,
  headset: null as string | null,
  isWatched: false,
  screenStaysOn: false,
  isDark: false,
};

/** For tests: simulates the proximity sensor. */
export const holdToEarForTest = proximityListeners.emit;

/** For tests: simulates connecting and disconnecting headsets. */
export const changeAudioDevicesForTest = deviceListeners.emit;

export async function requestBluetoothPermission(): Promise<void> {}

export function startInCallAudio(_media?: 'audio' | 'video') {
  earpiece.isInCall = true;
}

export function stopInCallAudio() {
  Object.assign(earpiece, {
    isInCall: false,
    speaker: null,
    headset: null,
    isWatched: false,
    screenStaysOn: false,
    isDark: false,
  });
}

export function forceSpeaker(isOn: boolean) {
  Object.assign(earpiece, { speaker: isOn, headset: null });
}

export function chooseHeadset(name: Headset) {
  Object.assign(earpiece, { speaker: false, headset: name });
}

export const onAudioDevicesChange = deviceListeners.on;

export function keepScreenOn(isOn: boolean) {
  earpiece.screenStaysOn = isOn;
}

export function setProximitySensorEnabled(isOn: boolean) {
  earpiece.isWatched = isOn;
  if (!isOn) darkenScreen(false);
}

export function darkenScreen(isDark: boolean) {
  earpiece.isDark = isDark;
}

export const onProximityChange = proximityListeners.on;
