/** Only browsers take their time to start the audio. */
export function wakeAudioOutput() {}
