/** A browser that runs short of room may else delete everything, with keys and unsent texts. Some ask the person. */
export function askForLastingStorage() {
  navigator.storage?.persist?.().catch(() => {}); // then it stays as it was
}
