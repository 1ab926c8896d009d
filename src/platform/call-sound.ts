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

/** The phone plays the ringtone that its owner has chosen by itself, and this shakes it. A browser rings. */
export function startRinging(vibrates: boolean) {
  if (vibrates) Vibration.vibrate(RINGING, true);
}

export function stopRinging() {
  Vibration.cancel();
}
