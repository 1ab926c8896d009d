/**
 * Asks the browser to keep the app's data when it needs space. Otherwise it may delete everything, even keys
 * and unsent texts. Some browsers ask the user.
 */
export function requestPersistentStorage() {
  navigator.storage?.persist?.().catch(() => {}); // then nothing changes
}
