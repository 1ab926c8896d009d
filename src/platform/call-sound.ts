import { Vibration } from 'react-native';
import InCallManager from 'react-native-incall-manager';

/** In milliseconds: no delay, one second of vibration, then a pause. */
const VIBRATION_PATTERN_MS = [0, 1000, 800];

/** Plays the tone that the caller hears while the other phone rings. */
export function startRingbackTone() {
  try {
    InCallManager.startRingback('_DTMF_');
  } catch {} // the other phone rings anyway
}

export function stopRingbackTone() {
  try {
    InCallManager.stopRingback();
  } catch {}
}

/** Plays the ringtone chosen on the phone, for builds without the app's native module. */
export function startSystemRingtone() {
  try {
    InCallManager.startRingtone('_DEFAULT_', 0, 'default', 0); // `startRinging` handles the vibration
  } catch {}
}

export function stopSystemRingtone() {
  try {
    InCallManager.stopRingtone();
  } catch {}
}

/**
 * On phones this only vibrates: `startSystemRingtone` or the native module plays the ringtone. In browsers
 * this plays it.
 */
export function startRinging(vibrates: boolean, _callId: string) {
  if (vibrates) Vibration.vibrate(VIBRATION_PATTERN_MS, true);
}

export function stopRinging() {
  Vibration.cancel();
}
