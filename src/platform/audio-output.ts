/** Only browsers take time to start their audio output. */
export function wakeAudioOutput() {}
