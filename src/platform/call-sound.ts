import { Vibration } from 'react-native';
import InCallManager from 'react-native-incall-manager';

/** Milliseconds: at once, a second long, then a rest. */
const RINGING = [0, 1000, 800];

/** What the caller hears while it rings over there. */
export function startRingbackTone() {
  try {
    InCallManager.startRingback('_DTMF_');
  } catch {} // it rings there all the same
}

export function stopRingbackTone() {
  try {
    InCallManager.stopRingback();
  } catch {}
}

/** What the phone's owner has chosen for calls, for builds without the app's own module. */
export function playRingtone() {
  try {
    InCallManager.startRingtone('_DEFAULT_', 0, 'default', 0); // `startRinging` makes it vibrate
  } catch {}
}

export function endRingtone() {
  try {
    InCallManager.stopRingtone();
  } catch {}
}

/** On phones this only vibrates: `playRingtone` or the app's own module plays the ringtone. In browsers this plays it. */
export function startRinging(vibrates: boolean, _callId: string) {
  if (vibrates) Vibration.vibrate(RINGING, true);
}

export function stopRinging() {
  Vibration.cancel();
}
