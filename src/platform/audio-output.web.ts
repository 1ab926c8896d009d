/** Eight samples. */
const SILENCE =
  'data:audio/wav;base64,UklGRiwAAABXQVZFZm10IBAAAAABAAEAQB8AAEAfAAABAAgAZGF0YQgAAACAgICAgICAgA==';

let isAwake = false;

/**
 * Browsers start their audio with the first sound that they load, which takes 150 ms and more. This one is never played.
 * An `AudioContext` would do as well, but the page stands still meanwhile.
 */
export function wakeAudioOutput() {
  if (isAwake) return;
  isAwake = true;
  new Audio(SILENCE).load();
}
