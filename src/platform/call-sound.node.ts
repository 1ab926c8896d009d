/** The sounds that are currently playing in a test. */
export const callSound = { ringback: false, ringing: false, vibrates: false };

export function startRingbackTone() {
  callSound.ringback = true;
}

export function stopRingbackTone() {
  callSound.ringback = false;
}

export function startRinging(vibrates: boolean, _callId: string) {
  Object.assign(callSound, { ringing: true, vibrates });
}

export function stopRinging() {
  Object.assign(callSound, { ringing: false, vibrates: false });
}

export function startSystemRingtone() {}
export function stopSystemRingtone() {}
