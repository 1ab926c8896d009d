/** Nobody holds a browser to the ear. */
export function startInCallAudio() {}

export function stopInCallAudio() {}

export function forceSpeaker(_isOn: boolean) {}

export function keepScreenOn(_isOn: boolean) {}

export function watchEar(_isOn: boolean) {}

export function onEarChange(_listener: (isNear: boolean) => void): () => void {
  return () => {};
}
