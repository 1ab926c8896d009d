/** Phones have theirs at hand. */
export function wakeAudioOutput() {}
