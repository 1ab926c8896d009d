// biome-ignore lint/correctness/useReactNativePlatformComponents: the phones are Android's
import { DeviceEventEmitter, PermissionsAndroid, Platform } from 'react-native';
import InCallManager from 'react-native-incall-manager';
import type { AudioDeviceNames, Headset } from './in-call-audio-types';

/** Older systems know no such permission. */
const FIRST_TO_ASK = 31;

let hasAsked = false;

/**
 * Before the call begins: the package looks for wireless headsets once, and finds none without this permission. Once a
 * start, since each question, also one that the system answers itself, takes the app out of the front.
 */
export async function askForHeadsets(): Promise<void> {
  if (hasAsked || Number(Platform.Version) < FIRST_TO_ASK) return;
  hasAsked = true;
  await quietly(() => PermissionsAndroid.request(PermissionsAndroid.PERMISSIONS.BLUETOOTH_CONNECT!));
}

/** The earpiece and what belongs to a phone at the ear. Where the device has none of it, nothing happens. */
export function startInCallAudio(media: 'audio' | 'video' = 'audio') {
  quietly(() => InCallManager.start({ media, auto: false }));
  // Left to itself the package lists no devices, and then refuses each of them.
  quietly(() => InCallManager.setForceSpeakerphoneOn(null as unknown as boolean));
}

/** Also stops the proximity sensor, and lets the screen go dark again. */
export function stopInCallAudio() {
  quietly(() => InCallManager.stop());
}

export function forceSpeaker(isOn: boolean) {
  quietly(() => InCallManager.setForceSpeakerphoneOn(isOn));
  quietly(() => InCallManager.setSpeakerphoneOn(isOn));
}

export function chooseHeadset(name: Headset) {
  quietly(() => InCallManager.setForceSpeakerphoneOn(false));
  quietly(() => InCallManager.chooseAudioRoute(name));
}

export function onAudioDevicesChange(listener: (names: AudioDeviceNames) => void): () => void {
  let selected = '';
  const subscriptions = [
    DeviceEventEmitter.addListener('onAudioDeviceChanged', (names: AudioDeviceNames) => {
      selected = names.selectedAudioDevice;
      listener(names);
    }),
    // The package tells when a wired headset comes or goes, but changes its list only with the next choice of a device.
    DeviceEventEmitter.addListener('WiredHeadset', () =>
      quietly(() => InCallManager.chooseAudioRoute(selected)),
    ),
  ];
  return () => {
    for (const subscription of subscriptions) subscription.remove();
  };
}

export function keepScreenOn(isOn: boolean) {
  quietly(() => InCallManager.setKeepScreenOn(isOn));
}

export function watchEar(isOn: boolean) {
  quietly(() => (isOn ? InCallManager.startProximitySensor() : InCallManager.stopProximitySensor()));
  if (!isOn) darkenScreen(false);
}

/** So that a cheek presses nothing. */
export function darkenScreen(isDark: boolean) {
  quietly(() => (isDark ? InCallManager.turnScreenOff() : InCallManager.turnScreenOn()));
}

/** While the ear is watched: whether the phone is held to it. */
export function onEarChange(listener: (isNear: boolean) => void): () => void {
  const subscription = DeviceEventEmitter.addListener('Proximity', (event?: { isNear?: boolean }) =>
    listener(event?.isNear === true),
  );
  return () => subscription.remove();
}

async function quietly(step: () => unknown) {
  try {
    await step();
  } catch {} // the sound stays where it is
}
