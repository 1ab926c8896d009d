// biome-ignore lint/correctness/useReactNativePlatformComponents: Android is the only phone platform
import { DeviceEventEmitter, PermissionsAndroid, Platform } from 'react-native';
import InCallManager from 'react-native-incall-manager';
import type { AudioDeviceNames, Headset } from './in-call-audio-types';

/** Older systems do not have this permission. */
const MIN_PERMISSION_API_LEVEL = 31;

let hasRequested = false;

/**
 * Call it before the call starts: the package searches for wireless headsets only once, and finds none
 * without this permission. Asks only once per app start, because every request sends the app to the
 * background, even one that the system answers itself.
 */
export async function requestBluetoothPermission(): Promise<void> {
  if (hasRequested || Number(Platform.Version) < MIN_PERMISSION_API_LEVEL) return;
  hasRequested = true;
  await ignoreErrors(() => PermissionsAndroid.request(PermissionsAndroid.PERMISSIONS.BLUETOOTH_CONNECT!));
}

/** Starts call audio as for a phone at the ear. Does nothing on devices without an earpiece. */
export function startInCallAudio(media: 'audio' | 'video' = 'audio') {
  ignoreErrors(() => InCallManager.start({ media, auto: false }));
  // Makes the package list the audio devices. With `auto: false` it does not do so on its own, and it rejects
  // devices that are not listed.
  ignoreErrors(() => InCallManager.setForceSpeakerphoneOn(null as unknown as boolean));
}

/** Also stops the proximity sensor and lets the screen turn off again. */
export function stopInCallAudio() {
  ignoreErrors(() => InCallManager.stop());
}

export function forceSpeaker(isOn: boolean) {
  ignoreErrors(() => InCallManager.setForceSpeakerphoneOn(isOn));
  ignoreErrors(() => InCallManager.setSpeakerphoneOn(isOn));
}

export function chooseHeadset(name: Headset) {
  ignoreErrors(() => InCallManager.setForceSpeakerphoneOn(false));
  ignoreErrors(() => InCallManager.chooseAudioRoute(name));
}

export function onAudioDevicesChange(listener: (names: AudioDeviceNames) => void): () => void {
  let selected = '';
  const subscriptions = [
    DeviceEventEmitter.addListener('onAudioDeviceChanged', (names: AudioDeviceNames) => {
      selected = names.selectedAudioDevice;
      listener(names);
    }),
    // The package reports when a wired headset is connected or disconnected, but updates its list only when a
    // device is chosen.
    DeviceEventEmitter.addListener('WiredHeadset', () =>
      ignoreErrors(() => InCallManager.chooseAudioRoute(selected)),
    ),
  ];
  return () => {
    for (const subscription of subscriptions) subscription.remove();
  };
}

export function keepScreenOn(isOn: boolean) {
  ignoreErrors(() => InCallManager.setKeepScreenOn(isOn));
}

export function setProximitySensorEnabled(isOn: boolean) {
  ignoreErrors(() => (isOn ? InCallManager.startProximitySensor() : InCallManager.stopProximitySensor()));
  if (!isOn) darkenScreen(false);
}

/** Prevents accidental taps by the cheek. */
export function darkenScreen(isDark: boolean) {
  ignoreErrors(() => (isDark ? InCallManager.turnScreenOff() : InCallManager.turnScreenOn()));
}

/** Reports whether the phone is held to the ear, while `setProximitySensorEnabled` is on. */
export function onProximityChange(listener: (isNear: boolean) => void): () => void {
  const subscription = DeviceEventEmitter.addListener('Proximity', (event?: { isNear?: boolean }) =>
    listener(event?.isNear === true),
  );
  return () => subscription.remove();
}

async function ignoreErrors(action: () => unknown) {
  try {
    await action();
  } catch {} // the audio output stays the same
}
