import type { AudioDeviceNames, Headset } from './in-call-audio-types';

const listeners = new Set<(isNear: boolean) => void>();
const deviceListeners = new Set<(names: AudioDeviceNames) => void>();

/** What a test finds the phone doing. */
export const earpiece = {
  isInCall: false,
  speaker: null as boolean | null,
  headset: null as string | null,
  isWatched: false,
  screenStaysOn: false,
  isDark: false,
};

/** For tests: what the sensor would tell. */
export function holdToEarForTest(isNear: boolean) {
  for (const listener of listeners) listener(isNear);
}

/** For tests: headsets that come and go. */
export function changeAudioDevicesForTest(names: AudioDeviceNames) {
  for (const listener of deviceListeners) listener(names);
}

export async function askForHeadsets(): Promise<void> {}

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

export function onAudioDevicesChange(listener: (names: AudioDeviceNames) => void): () => void {
  deviceListeners.add(listener);
  return () => deviceListeners.delete(listener);
}

export function keepScreenOn(isOn: boolean) {
  earpiece.screenStaysOn = isOn;
}

export function watchEar(isOn: boolean) {
  earpiece.isWatched = isOn;
  if (!isOn) darkenScreen(false);
}

export function darkenScreen(isDark: boolean) {
  earpiece.isDark = isDark;
}

export function onEarChange(listener: (isNear: boolean) => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
