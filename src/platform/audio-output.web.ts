/** Eight silent samples. */
const SILENCE =
  'data:audio/wav;base64,UklGRiwAAABXQVZFZm10IBAAAAABAAEAQB8AAEAfAAABAAgAZGF0YQgAAACAgICAgICAgA==';

let isAwake = false;

/**
 * Starts the audio output in advance. Browsers start it when they load their first sound, which takes 150 ms
 * or more. This sound is never played. An `AudioContext` would do as well, but it blocks the page meanwhile.
 */
export function wakeAudioOutput() {
  if (isAwake) return;
  isAwake = true;
  new Audio(SILENCE).load();
}
