import type { AudioDeviceNames, Headset } from './in-call-audio-types';

export async function askForHeadsets(): Promise<void> {}

/** Nobody holds a browser to the ear, and the system leads its sound. */
export function startInCallAudio(_media?: 'audio' | 'video') {}

export function stopInCallAudio() {}

export function forceSpeaker(_isOn: boolean) {}

export function chooseHeadset(_name: Headset) {}

export function onAudioDevicesChange(_listener: (names: AudioDeviceNames) => void): () => void {
  return () => {};
}

let screenLock: Promise<WakeLockSentinel | undefined> | undefined;

export function keepScreenOn(isOn: boolean) {
  void screenLock?.then((held) => held?.release());
  screenLock = undefined;
  document.removeEventListener('visibilitychange', lockScreen);
  if (!isOn) return;
  // The browser lets go of the screen whenever the page is hidden.
  document.addEventListener('visibilitychange', lockScreen);
  lockScreen();
}

function lockScreen() {
  if (document.visibilityState !== 'visible') return;
  screenLock = navigator.wakeLock?.request('screen').catch(() => undefined); // a weak battery says no
}

export function watchEar(_isOn: boolean) {}

export function darkenScreen(_isDark: boolean) {}

export function onEarChange(_listener: (isNear: boolean) => void): () => void {
  return () => {};
}
