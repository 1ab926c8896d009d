import type { AudioDeviceNames, Headset } from './in-call-audio-types';
import { acquireWakeLock } from './wake-lock.web';

export async function requestBluetoothPermission(): Promise<void> {}

/** Browsers are never held to the ear, and the system controls their sound. */
export function startInCallAudio(_media?: 'audio' | 'video') {}

export function stopInCallAudio() {}

export function forceSpeaker(_isOn: boolean) {}

export function chooseHeadset(_name: Headset) {}

export function onAudioDevicesChange(_listener: (names: AudioDeviceNames) => void): () => void {
  return () => {};
}

let releaseWakeLock = () => {};

export function keepScreenOn(isOn: boolean) {
  releaseWakeLock();
  releaseWakeLock = isOn ? acquireWakeLock() : () => {};
}

export function setProximitySensorEnabled(_isOn: boolean) {}

export function darkenScreen(_isDark: boolean) {}

export function onProximityChange(_listener: (isNear: boolean) => void): () => void {
  return () => {};
}
