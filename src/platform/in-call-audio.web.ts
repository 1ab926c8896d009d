import type { AudioDeviceNames, Headset } from './in-call-audio-types';

/** Nobody holds a browser to the ear, and the system leads its sound. */
export function startInCallAudio(_media?: 'audio' | 'video') {}

export function stopInCallAudio() {}

export function forceSpeaker(_isOn: boolean) {}

export function chooseHeadset(_name: Headset) {}

export function onAudioDevicesChange(_listener: (names: AudioDeviceNames) => void): () => void {
  return () => {};
}

let light: Promise<WakeLockSentinel | null> | null = null;

/** The browser lets go of the screen whenever the page is hidden. */
export function keepScreenOn(isOn: boolean) {
  document.removeEventListener('visibilitychange', holdLight);
  if (isOn) document.addEventListener('visibilitychange', holdLight);
  else void light?.then((held) => held?.release());
  light = null;
  if (isOn) holdLight();
}

function holdLight() {
  if (document.visibilityState !== 'visible') return;
  light = navigator.wakeLock?.request('screen').catch(() => null); // an empty battery says no
}

export function watchEar(_isOn: boolean) {}

export function onEarChange(_listener: (isNear: boolean) => void): () => void {
  return () => {};
}
