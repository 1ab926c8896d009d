/**
 * A browser short of space may otherwise delete everything, even keys and unsent texts. Some ask the user.
 */
export function requestPersistentStorage() {
  navigator.storage?.persist?.().catch(() => {}); // then nothing changes
}
