const listeners = new Set<(isNear: boolean) => void>();

/** What a test finds the phone doing. */
export const earpiece = {
  isInCall: false,
  speaker: null as boolean | null,
  isWatched: false,
  screenStaysOn: false,
};

/** For tests: what the sensor would tell. */
export function holdToEarForTest(isNear: boolean) {
  for (const listener of listeners) listener(isNear);
}

export function startInCallAudio() {
  earpiece.isInCall = true;
}

export function stopInCallAudio() {
  Object.assign(earpiece, { isInCall: false, speaker: null, isWatched: false, screenStaysOn: false });
}

export function forceSpeaker(isOn: boolean) {
  earpiece.speaker = isOn;
}

export function keepScreenOn(isOn: boolean) {
  earpiece.screenStaysOn = isOn;
}

export function watchEar(isOn: boolean) {
  earpiece.isWatched = isOn;
}

export function onEarChange(listener: (isNear: boolean) => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
